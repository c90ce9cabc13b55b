#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// Appends a name to taxa.taxaNames. ERROR, after a message, for one that is too long or taken.
Status AddTaxonName(const std::string& name);

// With the last name every taxon becomes a species of its own, unless the species are defined.
void FinishTaxonNames();

// The taxlabels command.
Status DoTaxlabelsParm(std::string_view parmName, const std::string& tkn);
Status DoTaxlabels();

}  // namespace kestrel

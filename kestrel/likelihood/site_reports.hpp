#pragma once

#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/likelihood/division_likelihoods.hpp"
#include "kestrel/likelihood/site_sums.hpp"

namespace kestrel {

// The columns that a division has in a report: none unless its settings ask for it.
std::vector<std::string> GetReportNames(SiteReport report, const ModelInfo& info);

// Their values for this state, from likelihoods that are up to date.
void AddDivisionReport(SiteReport report, const ModelInfo& info, const ChainState& state,
                       const SitePatterns& patterns, DivisionLikelihoods& nodes,
                       std::vector<KesFlt>& values);

}  // namespace kestrel

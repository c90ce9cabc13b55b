#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The speciespartition command.
Status DoSpeciespartitionParm(std::string_view parmName, const std::string& tkn);
Status DoSpeciespartition();

}  // namespace kestrel

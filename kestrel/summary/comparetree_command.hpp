#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The comparetree command.
Status DoCompareTreeParm(std::string_view parmName, const std::string& tkn);
Status DoCompareTree();

}  // namespace kestrel

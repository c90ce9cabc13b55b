#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The sumss command.
Status DoSumSsParm(std::string_view parmName, const std::string& tkn);
Status DoSumSs();

}  // namespace kestrel

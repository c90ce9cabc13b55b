#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The lset command.
Status DoLsetParm(std::string_view parmName, const std::string& tkn);
Status DoLset();

}  // namespace kestrel

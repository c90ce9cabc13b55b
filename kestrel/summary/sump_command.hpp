#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The sump command.
Status DoSumpParm(std::string_view parmName, const std::string& tkn);
Status DoSump();

}  // namespace kestrel

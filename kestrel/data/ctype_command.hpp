#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The ctype command.
Status DoCtypeParm(std::string_view parmName, const std::string& tkn);
Status DoCtype();

}  // namespace kestrel

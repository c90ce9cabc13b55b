#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The propset command.
Status DoPropsetParm(std::string_view parmName, const std::string& tkn);
Status DoPropset();

}  // namespace kestrel

#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The manual command.
Status DoManualParm(std::string_view parmName, const std::string& tkn);
Status DoManual();

}  // namespace kestrel

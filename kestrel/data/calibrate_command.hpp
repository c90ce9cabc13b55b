#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The calibrate command.
Status DoCalibrateParm(std::string_view parmName, const std::string& tkn);
Status DoCalibrate();

}  // namespace kestrel

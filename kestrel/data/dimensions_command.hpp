#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The dimensions command, which makes room for taxa and characters.
Status DoDimensionsParm(std::string_view parmName, const std::string& tkn);
Status DoDimensions();

}  // namespace kestrel

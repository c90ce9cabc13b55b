#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The prset command.
Status DoPrsetParm(std::string_view parmName, const std::string& tkn);
Status DoPrset();

}  // namespace kestrel

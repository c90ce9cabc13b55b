#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The outgroup command.
Status DoOutgroupParm(std::string_view parmName, const std::string& tkn);
Status DoOutgroup();

}  // namespace kestrel

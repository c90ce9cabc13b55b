#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The set command.
Status DoSetParm(std::string_view parmName, const std::string& tkn);
Status DoSet();

}  // namespace kestrel

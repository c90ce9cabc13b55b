#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The constraint command.
Status DoConstraintParm(std::string_view parmName, const std::string& tkn);
Status DoConstraint();

}  // namespace kestrel

#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The matrix command.
Status DoMatrixParm(std::string_view parmName, const std::string& tkn);
Status DoMatrix();

}  // namespace kestrel

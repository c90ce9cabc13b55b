#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The format command: data types with their divisions, interleaving and symbols of the matrix.
Status DoFormatParm(std::string_view parmName, const std::string& tkn);
Status DoFormat();

}  // namespace kestrel

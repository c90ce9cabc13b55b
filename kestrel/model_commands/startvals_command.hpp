#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The startvals command, which also reads the state of a checkpoint.
Status DoStartvalsParm(std::string_view parmName, const std::string& tkn);
Status DoStartvals();

}  // namespace kestrel

#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The sumt command.
Status DoSumtParm(std::string_view parmName, const std::string& tkn);
Status DoSumt();

}  // namespace kestrel

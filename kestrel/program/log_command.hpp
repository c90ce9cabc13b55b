#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The log command.
Status DoLogParm(std::string_view parmName, const std::string& tkn);
Status DoLog();

Status CloseLog();  // ERROR, after a message, when the log file isn't complete

}  // namespace kestrel

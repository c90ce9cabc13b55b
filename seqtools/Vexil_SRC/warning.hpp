#pragma once

#include <string>

namespace vexil {

// Writes "Warning:MESSAGE\n" on standard error and returns how many characters that were.
int Warning(const std::string& message);

}  // namespace vexil

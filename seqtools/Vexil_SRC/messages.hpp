#pragma once

#include <string>

namespace vexil {

// When `pointer` is null, throws the std::runtime_error "Error:MESSAGE\n" that ends the program.
void ErrorOut(const void* pointer, const std::string& message);

// Writes "Warning:MESSAGE\n" on standard error and returns how many characters that were.
int Warning(const std::string& message);

}  // namespace vexil

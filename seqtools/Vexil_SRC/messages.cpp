/*
 * Turns a null pointer into an exception with the given message, and prints warnings without
 * stopping the program.
 */
#include "seqtools/Vexil_SRC/messages.hpp"

#include <cstdio>
#include <stdexcept>

namespace vexil {

void ErrorOut(const void* pointer, const std::string& message) {
  if (pointer == nullptr) throw std::runtime_error("Error:" + message + "\n");
}

int Warning(const std::string& message) {
  return std::fprintf(stderr, "Warning:%s\n", message.c_str());
}

}  // namespace vexil

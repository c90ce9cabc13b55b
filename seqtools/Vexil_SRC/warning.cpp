/*
 * Prints warnings through fprintf, whose negative result on failure reaches the caller.
 */
#include "seqtools/Vexil_SRC/warning.hpp"

#include <cstdio>

namespace vexil {

int Warning(const std::string& message) {
  return std::fprintf(stderr, "Warning:%s\n", message.c_str());
}

}  // namespace vexil

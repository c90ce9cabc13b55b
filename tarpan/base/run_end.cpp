/*
 * Ends the run by throwing RunEnd; Refuse first prints its message to standard output.
 */
#include "tarpan/base/run_end.hpp"

#include <cstdarg>
#include <cstdio>

namespace tarpan {

void errorExit(int status) { throw RunEnd(status); }

void Refuse(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  std::vprintf(format, arguments);
  va_end(arguments);
  errorExit(-1);
}

}  // namespace tarpan

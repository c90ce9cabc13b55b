/*
 * Prints into a buffer on the stack first and formats a second time only when the text turns out
 * longer.
 */
#include "common/format.hpp"

#include <array>
#include <cstdio>

namespace common {

std::string FormatList(const char* format, std::va_list arguments) {
  std::array<char, 512> buffer{};
  std::va_list again;
  // The first vsnprintf uses up `arguments`, so a second pass needs its own copy.
  va_copy(again, arguments);
  const int length = std::vsnprintf(buffer.data(), buffer.size(), format, arguments);
  std::string text;
  // The length leaves out the terminating null: 511 characters fit, 512 don't.
  if (length >= 0 && static_cast<std::size_t>(length) < buffer.size()) {
    text.assign(buffer.data(), static_cast<std::size_t>(length));
  } else if (length >= 0) {
    text.resize(static_cast<std::size_t>(length));
    std::vsnprintf(text.data(), text.size() + 1, format, again);
  }
  va_end(again);
  return text;
}

std::string Format(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  std::string text = FormatList(format, arguments);
  va_end(arguments);
  return text;
}

}  // namespace common

#pragma once

#include <cstdarg>
#include <string>

namespace common {

// printf's text, of any length.
[[gnu::format(printf, 1, 2)]] std::string Format(const char* format, ...);
[[gnu::format(printf, 1, 0)]] std::string FormatList(const char* format, std::va_list arguments);

}  // namespace common

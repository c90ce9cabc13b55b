/*
 * String helpers that hand back a changed copy of their text.
 */
#pragma once

#include <cctype>
#include <string>

namespace marram {

// Without leading and trailing blanks.
inline std::string trim(const std::string& text) {
  const std::size_t first = text.find_first_not_of(' ');
  if (first == std::string::npos) return "";
  return text.substr(first, text.find_last_not_of(' ') - first + 1);
}

inline std::string sToUpper(std::string text) {
  for (char& letter : text) {
    // toupper is undefined for negative values, so the letter passes through unsigned char first.
    letter = static_cast<char>(std::toupper(static_cast<unsigned char>(letter)));
  }
  return text;
}

}  // namespace marram

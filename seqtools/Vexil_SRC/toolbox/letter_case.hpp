#pragma once

#include <string>
#include <string_view>

namespace vexil {

// Case for ASCII letters only, whatever the locale.
inline bool IsLowerCase(char letter) { return (letter & 0x20) != 0; }

inline char UpperCase(char letter) {
  return letter >= 'a' && letter <= 'z' ? static_cast<char>(letter - ('a' - 'A')) : letter;
}

inline char LowerCase(char letter) {
  return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter + ('a' - 'A')) : letter;
}

inline std::string LowerCaseText(std::string_view text) {
  std::string lower(text);
  for (char& letter : lower) letter = LowerCase(letter);
  return lower;
}

// In lower case and with 't' for 'u'.
inline std::string DnaText(std::string_view text) {
  std::string dna = LowerCaseText(text);
  for (char& letter : dna) letter = letter == 'u' ? 't' : letter;
  return dna;
}

}  // namespace vexil

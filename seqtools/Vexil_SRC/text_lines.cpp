/*
 * Splits input into lines and lines into words for the record reader.
 */
#include "seqtools/Vexil_SRC/text_lines.hpp"

#include <algorithm>

namespace vexil {

bool ReadLine(std::istream& stream, std::string& line) {
  if (!std::getline(stream, line)) return false;
  if (line.ends_with('\r')) line.pop_back();
  return true;
}

std::string_view TakeWord(std::string_view& text) {
  constexpr std::string_view kBlanks = " \t";
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  const std::string_view word = text.substr(0, text.find_first_of(kBlanks));
  // The blank behind the word stays in the text; the next call skips it.
  text.remove_prefix(word.size());
  return word;
}

}  // namespace vexil

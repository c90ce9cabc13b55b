/*
 * Compares, converts and edits short pieces of text. Case is folded through Lower, and
 * IsConsistentWith builds on StrCmpCaseInsensitive to test abbreviations. No state is kept between
 * calls; StripComments and RemoveLastFromString change the caller's string in place.
 */
#include "kestrel/base/text.hpp"

#include <algorithm>
#include <cctype>
#include <sstream>

#include "common/parse_number.hpp"
#include "kestrel/base/printing.hpp"

namespace kestrel {
namespace {

// std::tolower is undefined for negative values other than EOF, so a char has to become unsigned
// first.
int Lower(char c) { return std::tolower(static_cast<unsigned char>(c)); }

}  // namespace

int StrCmpCaseInsensitive(std::string_view a, std::string_view b) {
  const std::size_t shorter = std::min(a.size(), b.size());
  for (std::size_t i = 0; i < shorter; ++i) {
    if (Lower(a[i]) != Lower(b[i])) return Lower(a[i]) > Lower(b[i]) ? 1 : -1;
  }
  if (a.size() == b.size()) return 0;
  return a.size() > b.size() ? 1 : -1;
}

bool IsConsistentWith(std::string_view text, std::string_view word) {
  // substr stops at the end of word, so a longer text such as "yess" meets the whole "Yes" and
  // differs in length.
  return StrCmpCaseInsensitive(text, word.substr(0, text.size())) == 0;
}

std::string NexusName(std::string_view name) {
  const bool isOneWord = name.find_first_of("+-") == std::string_view::npos;
  return isOneWord ? std::string(name) : "'" + std::string(name) + "'";
}

std::optional<int> ReadInteger(std::string_view text) {
  const std::size_t point = text.find('.');
  // Without a point, point + 1 wraps to 0 and the answer means nothing; the npos test below
  // discards it.
  const bool hasOnlyZeros = text.find_first_not_of('0', point + 1) == std::string_view::npos;
  if (point != std::string_view::npos && hasOnlyZeros) text = text.substr(0, point);
  return common::ParseNumber<int>(text);
}

std::string Lowered(std::string text) {
  std::ranges::transform(text, text.begin(), [](char c) { return static_cast<char>(Lower(c)); });
  return text;
}

void StripComments(std::string& text) {
  int depth = 0;
  // The predicate may be copied, so depth lives outside it. '[' counts before the test and ']'
  // after it, which removes both brackets.
  std::erase_if(text, [&depth](char c) {
    if (c == '[') ++depth;
    const bool inComment = depth > 0;
    if (c == ']' && depth > 0) --depth;
    return inComment || c == ']';
  });
}

Status RemoveLastFromString(std::string& text) {
  if (text.empty()) return Refuse("Could not find name to remove\n");
  const std::size_t last = text.rfind('|');
  text[last == std::string::npos ? 0 : last] = ' ';
  return NO_ERROR;
}

int FindMaxRevision(std::initializer_list<const char*> keywords) {
  int largest = 0;
  for (const char* const keyword : keywords) {
    std::istringstream text(keyword);
    std::string name;
    int revision = 0;
    // "$Revision$" is one word with no number behind it, so it is passed over.
    if (text >> name >> revision) largest = std::max(largest, revision);
  }
  return largest;
}

}  // namespace kestrel

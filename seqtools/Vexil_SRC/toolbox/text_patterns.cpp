/*
 * Searches, cuts, reverses and complements plain text. The counting functions share CountPlaces
 * and differ in the test they pass or in how they prepare the text; Find2 and KnownSeq share
 * PlaceOrNone, which turns npos into -1.
 */
#include "seqtools/Vexil_SRC/toolbox/text_patterns.hpp"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "seqtools/Vexil_SRC/toolbox/letter_case.hpp"

namespace vexil {
namespace {

// The number of places accepted by `counts`.
template <class Condition>
int CountPlaces(std::string_view text, std::string_view pattern, Condition counts) {
  int count = 0;
  // Without this check an empty pattern would be found once in an empty text.
  if (text.empty()) return 0;
  // Going on from place + 1, not from the end of the match, finds overlaps: "aa" is at 0, 1, 2 and
  // 3 in "aaaaa".
  for (std::size_t place = text.find(pattern); place != std::string_view::npos;
       place = text.find(pattern, place + 1)) {
    if (counts(static_cast<int>(place))) ++count;
  }
  return count;
}

int PlaceOrNone(std::size_t place) {
  return place == std::string_view::npos ? -1 : static_cast<int>(place);
}

}  // namespace

int SubStr(std::string_view text, std::size_t start, std::size_t length, std::string& out) {
  out.clear();
  // A start equal to the length is refused too, although substr would accept it and give an empty
  // text.
  if (start >= text.size()) {
    std::fputs("SubStr(): starting point is beyond the boundary.\n", stderr);
    return 0;
  }
  out = text.substr(start, length);
  return 1;
}

int FindPattern(std::string_view text, std::string_view pattern) {
  return CountPlaces(text, pattern, [](int /*place*/) { return true; });
}

int FindPattern2(std::string_view text, std::string_view pattern, int position) {
  const int distance = static_cast<int>(pattern.size());
  // For "aa" in "aaaaa" and position 1 the distances are 1, 0, 1 and 2, so place 3 alone counts.
  return CountPlaces(text, pattern,
                     [=](int place) { return std::abs(place - position) >= distance; });
}

int FindPatternNC(std::string_view text, std::string_view pattern) {
  return FindPattern(LowerCaseText(text), LowerCaseText(pattern));
}

int Find2(std::string_view text, std::string& pattern) {
  pattern = DnaText(pattern);
  // find would report an empty pattern at place 0.
  if (pattern.empty()) return -1;
  return PlaceOrNone(DnaText(text).find(pattern));
}

int KnownSeq(std::string_view text) { return PlaceOrNone(text.find_first_not_of("ACGTUacgtu")); }

int Reverse(std::string& text) {
  std::ranges::reverse(text);
  return 1;
}

int Complementary(std::string& text, char kind) {
  const char lowerKind = LowerCase(kind);
  if (lowerKind != 'd' && lowerKind != 'r') {
    std::fputs("Complementary():  type unknown.  Type is D/d/R/r\n", stderr);
    return 0;
  }
  const std::string_view bases = "ACGTUacgtu";
  // Letters at the same place in both strings belong together. T and U both give A, so
  // complementing twice turns U into T for 'd', and T into U for 'r'.
  const std::string_view complements = lowerKind == 'd' ? "TGCAAtgcaa" : "UGCAAugcaa";
  for (char& character : text) {
    const std::size_t base = bases.find(character);
    if (base != std::string_view::npos) character = complements[base];
  }
  return 1;
}

}  // namespace vexil

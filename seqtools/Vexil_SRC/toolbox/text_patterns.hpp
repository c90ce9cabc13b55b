#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace vexil {

// Copies at most `length` characters. The result is 0 when `start` lies beyond the text (after a
// message on standard error, `out` is then empty), else 1.
int SubStr(std::string_view text, std::size_t start, std::size_t length, std::string& out);

// The number of places where the pattern occurs; occurrences may overlap.
int FindPattern(std::string_view text, std::string_view pattern);

// Counts only the places that are at least the pattern's length away from `position`.
int FindPattern2(std::string_view text, std::string_view pattern, int position);

// As FindPattern, without regard to case.
int FindPatternNC(std::string_view text, std::string_view pattern);

// The first place of the pattern, or -1. Case does not matter and 'u' counts as 't'; the caller's
// pattern is changed to that form.
int Find2(std::string_view text, std::string& pattern);

// The place of the first character that is no base (A, C, G, T or U in either case), or -1.
int KnownSeq(std::string_view text);

int Reverse(std::string& text);  // always 1

// Complements a text of DNA ('D') or RNA ('R') in place and leaves characters that are no bases.
// The result is 0 for another kind, after a message on standard error.
int Complementary(std::string& text, char kind);

}  // namespace vexil

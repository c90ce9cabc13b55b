#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// Case is ignored: 0 when equal, 1 when a sorts after b, else -1. A proper prefix sorts first.
int StrCmpCaseInsensitive(std::string_view a, std::string_view b);

// Whether `text` is a beginning of `word`, ignoring case. The empty text begins every word.
bool IsConsistentWith(std::string_view text, std::string_view word);

// A taxon name for a translate command: in apostrophes when other programs would take it for
// several words.
std::string NexusName(std::string_view name);

// A whole number, also one with a decimal point and zeros, as in "1000.0". Nothing for any other
// text, an exponent included, or when it doesn't fit.
std::optional<int> ReadInteger(std::string_view text);

std::string Lowered(std::string text);  // in small letters

// Removes bracketed comments, nested ones included; an open one reaches to the end.
void StripComments(std::string& text);

// Whether the two lie within `tolerance` of each other, the tolerance included.
inline bool AreDoublesEqual(double x, double y, double tolerance) {
  return x - y >= -tolerance && x - y <= tolerance;
}

// In a list of values separated by '|', the last '|' becomes a blank; without any, the first
// character does. ERROR with a message for an empty text.
Status RemoveLastFromString(std::string& text);

// The largest number among source-control keywords such as "$Revision: 12 $".
int FindMaxRevision(std::initializer_list<const char*> keywords);

}  // namespace kestrel

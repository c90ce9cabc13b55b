/*
 * Pins down the edge cases of the text helpers: prefixes, number formats, nested brackets, blanked
 * separators and revision keywords.
 */
#include "kestrel/base/text.hpp"

#include <gtest/gtest.h>

namespace kestrel {
namespace {

TEST(Text, ComparesWithoutCase) {
  EXPECT_EQ(StrCmpCaseInsensitive("abc", "ABD"), -1);
  EXPECT_EQ(StrCmpCaseInsensitive("Abc", "aBC"), 0);
  EXPECT_EQ(StrCmpCaseInsensitive("abcd", "abc"), 1);
  EXPECT_TRUE(IsConsistentWith("ye", "Yes"));
  EXPECT_TRUE(IsConsistentWith("", "Yes"));
  EXPECT_FALSE(IsConsistentWith("yess", "Yes"));
}

TEST(Text, TakesWholeNumbersWithADecimalPoint) {
  EXPECT_EQ(ReadInteger("1000"), 1000);
  EXPECT_EQ(ReadInteger("-1000.00"), -1000);
  // Zeros behind the point are cut off before parsing, so "99999999999.0" fails for its size, and
  // ".0" and "." because no digit is left.
  for (const char* text : {"1000.5", "1000.0x", "1e6", "99999999999.0", ".0", "."}) {
    EXPECT_EQ(ReadInteger(text), std::nullopt) << text;
  }
}

TEST(Text, StripsNestedAndOpenComments) {
  // Depth runs 1, 2, 1, 0 up to the 'e'. The stray ']' behind it goes too, and the last '[' takes
  // the 'g' along.
  std::string text = "a[b[c]d]e]f[g";
  StripComments(text);
  EXPECT_EQ(text, "aef");
}

TEST(Text, BlanksTheLastSeparator) {
  std::string text = "Yes|No|";
  EXPECT_EQ(RemoveLastFromString(text), NO_ERROR);
  EXPECT_EQ(text, "Yes|No ");
  text = "Yes";
  EXPECT_EQ(RemoveLastFromString(text), NO_ERROR);
  EXPECT_EQ(text, " es");
}

TEST(Text, FindsTheLatestRevision) {
  EXPECT_EQ(FindMaxRevision({"$Revision: 9 $", "$Revision: 12 $", "$Revision$"}), 12);
}

}  // namespace
}  // namespace kestrel

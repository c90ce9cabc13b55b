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

TEST(Text, StripsNestedAndOpenComments) {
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

/*
 * Checks ParseNumber with whole numbers from a table and with real numbers in a test of their own.
 * Text that is not a number from start to end has to give nothing.
 */
#include "common/parse_number.hpp"

#include <string>

#include <gtest/gtest.h>

namespace common {
namespace {

// `name` only labels the test; no `value` means that the text has to be refused.
struct NumberCase {
  std::string name, text;
  std::optional<int> value;
};
class ParseNumberTest : public testing::TestWithParam<NumberCase> {};

TEST_P(ParseNumberTest, TakesTheWholeTextOrNothing) {
  EXPECT_EQ(ParseNumber<int>(GetParam().text), GetParam().value);
}
// A '+' is skipped only if something other than a sign follows, and from_chars takes none itself,
// so both "+-42" and "+" fail. TooLarge is spelled well but doesn't fit an int.
INSTANTIATE_TEST_SUITE_P(Texts, ParseNumberTest,
                         testing::Values(NumberCase{"Plain", "42", 42},
                                         NumberCase{"Negative", "-42", -42},
                                         NumberCase{"Plus", "+42", 42},
                                         NumberCase{"TwoSigns", "+-42", std::nullopt},
                                         NumberCase{"Empty", "", std::nullopt},
                                         NumberCase{"SignAlone", "+", std::nullopt},
                                         NumberCase{"LeadingBlank", " 42", std::nullopt},
                                         NumberCase{"TrailingLetter", "42x", std::nullopt},
                                         NumberCase{"TooLarge", "99999999999", std::nullopt}),
                         [](const auto& test) { return test.param.name; });

// 1e999 is beyond the range of a double. In "1,5" reading stops at the comma, whatever the locale,
// and the rest makes it fail.
TEST(ParseNumberTest, ReadsRealNumbers) {
  EXPECT_EQ(ParseNumber<double>("-1.5e-3"), -1.5e-3);
  EXPECT_EQ(ParseNumber<double>(".5"), 0.5);
  EXPECT_EQ(ParseNumber<double>("1e999"), std::nullopt);
  EXPECT_EQ(ParseNumber<double>("1,5"), std::nullopt);
}

}  // namespace
}  // namespace common

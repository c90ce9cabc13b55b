/*
 * Gives texts to strToDate and checks the result, the date and the message on standard error. An
 * empty message in a case stands for success; only then is the date compared, so the refused cases
 * leave it empty.
 */
#include "seqtools/Vexil_SRC/date_text.hpp"

#include <gtest/gtest.h>

namespace vexil {
namespace {

struct DateCase {
  std::string name, text;
  Date date;
  std::string message;
};
class DateTextTest : public testing::TestWithParam<DateCase> {};

TEST_P(DateTextTest, ReadsADateOrTellsWhatIsWrong) {
  Date date;
  testing::internal::CaptureStderr();
  const int result = strToDate(GetParam().text, date);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), GetParam().message);
  EXPECT_EQ(result, GetParam().message.empty() ? 1 : 0);
  if (result == 1) {
    EXPECT_EQ(date, GetParam().date);
  }
}
// In NoDay the padding supplies the day: "12" is read as month 12 and day -1. The month in
// HugeMonth does not fit an int, so from_chars leaves the number as it was. NoLeapYear ends in two
// line breaks, one from the text and one from the message.
INSTANTIATE_TEST_SUITE_P(
    Texts, DateTextTest,
    testing::Values(DateCase{"Evening", "12/25/95 10:30:15pm\n", {95, 12, 25, 22, 30, 15}, ""},
                    DateCase{"Noon", "12/25/95 12:30:00 pm", {95, 12, 25, 12, 30, 0}, ""},
                    DateCase{"Midnight", "12/25/95 12:30:00am", {95, 12, 25, 0, 30, 0}, ""},
                    DateCase{"FullYearWithoutTime", "12/25/1995", {95, 12, 25, -1, -1, -1}, ""},
                    DateCase{"YearAsWrittenFor2001", "2/3/101  \n", {101, 2, 3, -1, -1, -1}, ""},
                    DateCase{"LeapDay", "2/29/96", {96, 2, 29, -1, -1, -1}, ""},
                    DateCase{"LeapDayOf2000", "2/29/2000", {100, 2, 29, -1, -1, -1}, ""},
                    DateCase{"NoLeapYear", "2/29/95\n", {}, "invalid day 2/29/95\n\n"},
                    DateCase{"Month13", "13/1/95", {}, "invalid month 13/1/95\n"},
                    DateCase{
                        "HugeMonth", "99999999999/1/95", {}, "invalid month 99999999999/1/95\n"},
                    DateCase{"NoDay", "12", {}, "invalid day 12\n"},
                    DateCase{"Hour25", "1/1/95 25:00:00", {}, "invalid time 1/1/95 25:00:00\n"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace vexil

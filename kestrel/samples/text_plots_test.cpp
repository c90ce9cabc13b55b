/*
 * Compares printed plots with expected rows, character by character. Each test draws inside a
 * lambda, and the fixture turns what the lambda wrote to standard output into a vector of lines.
 * The indices in the checks are therefore rows of the whole output counted from 0, and blank or
 * title lines above the plot count too.
 */
#include "kestrel/samples/text_plots.hpp"

#include <numeric>
#include <sstream>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "kestrel/program/testing/kestrel_test.hpp"

namespace kestrel {
namespace {

class TextPlotsTest : public KestrelTest {
 protected:
  template <class Draw>
  static std::vector<std::string> Lines(Draw draw) {
    testing::internal::CaptureStdout();
    draw();
    std::istringstream text(testing::internal::GetCapturedStdout());
    std::vector<std::string> lines;
    for (std::string line; std::getline(text, line);) lines.push_back(line);
    return lines;
  }
};

std::vector<KesFlt> From(KesFlt start, int count) {
  std::vector<KesFlt> values(count);
  std::iota(values.begin(), values.end(), start);
  return values;
}

TEST_F(TextPlotsTest, DrawsARisingSeries) {
  const std::vector<KesFlt> x = From(1000.0, 61);
  const std::vector<KesFlt> y = From(0.0, 61);
  const auto lines = Lines([&] { PrintPlot(x, y); });
  ASSERT_EQ(lines.size(), 21u);
  const std::string blanks(56, ' ');
  // 61 points share 60 columns: the label 59.500 is the mean of the last two values, 59 and 60,
  // not the largest value.
  EXPECT_EQ(lines[1], "   +" + std::string(60, '-') + "+ 59.500");
  EXPECT_EQ(lines[2], "   |" + blanks + "****|");
  EXPECT_EQ(lines[16], "   |****" + blanks + "|");
  EXPECT_EQ(lines[17], "   +------+-----+-----+-----+-----+-----+-----+-----+-----+-----+ 0.000");
  EXPECT_EQ(lines[19], "   1000" + blanks + "1060");
}

TEST_F(TextPlotsTest, DrawsAConstantSeriesAtTheBottom) {
  const std::vector<KesFlt> x = From(0.0, 60);
  const std::vector<KesFlt> y(60, -7.0);
  const auto lines = Lines([&] { PrintPlot(x, y); });
  // Equal values span a range of zero, and the points must still land in a row, the lowest.
  EXPECT_EQ(lines[16], "   |" + std::string(60, '*') + "|");
  EXPECT_EQ(lines[2], "   |" + std::string(60, ' ') + "|");
}

TEST_F(TextPlotsTest, LaysRunsOverEachOther) {
  const std::vector<KesFlt> x = {0.0, 59.0, 60.0};
  const std::vector<KesFlt> low(3, 1.0);
  const std::vector<KesFlt> high(3, 2.0);
  RunValues y(12, low);
  // Eleven runs coincide at 1.0 and the twelfth lies above them, so its own sign 'x' stands in the
  // top row and '*' marks the spots that runs share.
  y[11] = high;
  const auto lines = Lines([&] { PrintOverlayPlot(RunValues(12, x), y); });
  EXPECT_EQ(lines[1], "   Overlay plot for all 12 runs:");
  EXPECT_EQ(lines[5], "   |x" + std::string(58, ' ') + "x|");
  EXPECT_EQ(lines[19], "   |*" + std::string(58, ' ') + "*|");
}

}  // namespace
}  // namespace kestrel

/*
 * Checks the measures of the trace calling with short inputs whose results can be worked out by
 * hand. Correlations, self-correlation and deviation get plain lists of values, while the dirt
 * ratio and the rectangles get a small Chromatogram with traces and a sum filled in. The tests
 * share no state.
 */
#include "marram/calling/trace_measures.hpp"

#include <cmath>

#include <gmock/gmock.h>

namespace marram {
namespace {

using testing::ElementsAre;

TEST(CorrelationTest, ComparesShapes) {
  const std::vector<float> rising{1, 2, 3, 5}, falling{8, 6, 4, 0}, level{7, 7, 7, 7};
  EXPECT_NEAR(correlation_coefficient(rising, rising), 1, 1e-5);
  EXPECT_NEAR(correlation_coefficient(rising, falling), -1, 1e-5);
  EXPECT_EQ(correlation_coefficient(rising, level), 0);
  // The deviations from the means are (-1, 0, 1) and (-1, 1, 0).
  EXPECT_NEAR(correlation_coefficient(std::vector<float>{1, 2, 3}, std::vector<float>{1, 3, 2}),
              0.5, 1e-5);
}

TEST(CorrelationTest, ComparesRanks) {
  // The ranks are 2, 1, 4, 3 in values and squares alike, so the uneven growth doesn't matter. The
  // negatives have the ranks 3, 4, 1, 2, the exact reverse.
  const std::vector<float> values{3, 1, 20, 5};
  const std::vector<float> squares{9, 1, 400, 25}, negative{-3, -1, -20, -5};
  EXPECT_FLOAT_EQ(spearman(values, squares), 1);
  EXPECT_FLOAT_EQ(spearman(values, negative), -1);
}

TEST(AutoCorrelationTest, FindsThePeriodOfAWave) {
  std::vector<float> wave;
  // 40 full periods of 15 points. After lag 0 the wave first matches itself again at lag 15, hence
  // the 14.5 below.
  for (int i = 0; i < 600; ++i) wave.push_back(static_cast<float>(std::cos(i * 2 * M_PI / 15) + 2));
  const auto coefficients = auto_correlation(wave, 100);
  EXPECT_NEAR(coefficients[0], 1, 1e-4);
  EXPECT_FLOAT_EQ(findFirstMax(coefficients), 14.5);
  EXPECT_EQ(auto_correlation(std::vector<float>{1, 2}, 5).back(), 0) << "lags beyond the values";
  // 0.5 is half a point before index 1, the last value before the fall. A level start is enough,
  // and the later rise to index 3 doesn't count.
  EXPECT_FLOAT_EQ(findFirstMax(std::vector<float>{1, 1, 0, 1}), 0.5);
}

TEST(MeanDeviationTest, ReportsTooFewValues) {
  const MeanDeviation four = calc_mean_stddev(std::vector<float>{2, 4, 4, 6});
  EXPECT_FLOAT_EQ(four.mean, 4);
  // The squared deviations 4 + 0 + 0 + 4 are divided by 3, one less than the number of values.
  EXPECT_FLOAT_EQ(four.deviation, std::sqrt(8.0F / 3));
  testing::internal::CaptureStdout();
  const MeanDeviation two = calc_mean_stddev(std::vector<float>{2, 4});
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "calc mean 2\n");
  EXPECT_FLOAT_EQ(two.mean, 3);
  EXPECT_EQ(two.deviation, 0);
}

// Two peaks of A and C, ten points apart, with a foreign signal of G and T between them.
Chromatogram MakePair(int foreign) {
  Chromatogram chromatogram;
  chromatogram.trace[0] = {0, 5, 9, 5, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
  chromatogram.trace[1] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 5, 9, 5, 0};
  chromatogram.trace[2].assign(15, 0);
  chromatogram.trace[3].assign(15, 0);
  // With foreign = 3 this adds 6 at a point where A and C are both 0. From call to call, A sums up
  // to 9 + 5 + 1 = 15, and so does C.
  chromatogram.trace[2][7] = chromatogram.trace[3][7] = foreign;
  chromatogram.trace_of_sum.assign(15, 9);
  return chromatogram;
}

TEST(DirtRatioTest, MeasuresWhatBelongsToNeitherCall) {
  PeakShares shares;
  shares.fill(std::vector<float>(15, 1));
  std::vector<MrmCall> calls(2);
  calls[0].location = 2;
  calls[1].location = 12;
  calls[0].base = 'A';
  calls[1].base = 'C';
  calls[0].localSpacing = 10;
  EXPECT_EQ(calcDirtRatio(calls, 0, shares, MakePair(0)), 0);
  EXPECT_FLOAT_EQ(calcDirtRatio(calls, 0, shares, MakePair(3)), 6.0F / 15);
  calls[0].base = 'G';
  EXPECT_EQ(calcDirtRatio(calls, 0, shares, MakePair(0)), 0.5F) << "no signal of the call's base";
}

TEST(RectTraceTest, MarksWhereABaseDominates) {
  Chromatogram chromatogram;
  //                       none | A | mixed | weak | C alone | none
  chromatogram.trace[0] = {0, 90, 90, 90, 90, 5, 0, 0, 0, 0};
  chromatogram.trace[1] = {0, 0, 70, 80, 80, 0, 0, 90, 0, 0};
  chromatogram.trace[2].assign(10, 0);
  chromatogram.trace[3].assign(10, 0);
  chromatogram.trace_of_sum.assign(10, 50);
  // The first height differs from the others, so the 60 in the marks shows which of them is used
  // here.
  calcRectTrace({60, 40, 40, 40}, chromatogram);
  // At point 2, 90 against 70 still goes to A; at points 3 and 4, 90 against 80 goes to neither.
  EXPECT_THAT(chromatogram.rectTrace[0], ElementsAre(0, 60, 60, 0, 0, 0, 0, 0, 0, 0));
  EXPECT_THAT(chromatogram.rectTrace[1], ElementsAre(0, 0, 0, 0, 0, 0, 0, 60, 0, 0));
  EXPECT_THAT(chromatogram.rectTrace[4], ElementsAre(0, 0, 0, 60, 60, 60, 60, 60, 60, 0))
      << "a single point dominates nothing";
}

}  // namespace
}  // namespace marram

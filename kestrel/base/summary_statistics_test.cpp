/*
 * Checks the statistics against values worked out by hand, against a plain version of the sample
 * size formula, and against random chains whose sample size is known. The generators have fixed
 * seeds, so each run of the tests sees the same numbers.
 */
#include "kestrel/base/summary_statistics.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <random>
#include <vector>

#include <gtest/gtest.h>

namespace kestrel {
namespace {

// The values 1 to n in ascending order, so that a value is its position plus 1.
std::vector<KesFlt> Counted(int n) {
  std::vector<KesFlt> values(n);
  std::iota(values.begin(), values.end(), 1.0);
  return values;
}

TEST(SummaryStatisticsTest, SortsWithACompanion) {
  std::vector<int> values = {3, 1, 2};
  std::vector<int> companion = {10, 20, 30};
  SortInts(values, companion, YES);
  EXPECT_EQ(values, (std::vector<int>{3, 2, 1}));
  EXPECT_EQ(companion, (std::vector<int>{10, 30, 20}));

  std::mt19937 random(1);
  std::vector<int> many(5000);
  // Only 50 different values among 5000, so that many equal the pivot.
  for (int& value : many) value = static_cast<int>(random() % 50);
  SortInts(many, {}, NO);
  EXPECT_TRUE(std::is_sorted(many.begin(), many.end()));
}

TEST(SummaryStatisticsTest, MomentsOfFewValues) {
  KesFlt mean = 1.0;
  KesFlt variance = 1.0;
  MeanVariance(Counted(4), mean, variance);
  EXPECT_DOUBLE_EQ(mean, 2.5);
  // The squared deviations 2.25, 0.25, 0.25 and 2.25 add up to 5, divided by 3.
  EXPECT_DOUBLE_EQ(variance, 5.0 / 3.0);
  MeanVariance(Counted(1), mean, variance);
  EXPECT_EQ(variance, 0.0);
  MeanVariance({}, mean, variance);
  // The mean was 1 from the call before, so this shows that no values give 0 and not the old
  // result.
  EXPECT_EQ(mean, 0.0);
}

TEST(SummaryStatisticsTest, MeansOfLogarithmsDontOverflow) {
  KesFlt mean = 0.0;
  KesFlt variance = 0.0;
  MeanVarianceLog(std::vector<KesFlt>{1000.0, 1000.0}, mean, nullptr);
  EXPECT_DOUBLE_EQ(mean, 1000.0);
  // Values e^2000 and 3 e^2000, the larger one after a small reference and before it.
  for (const std::vector<KesFlt>& logs :
       {std::vector<KesFlt>{2000.0 + std::log(3.0), 2000.0},
        std::vector<KesFlt>{2000.0, 2000.0 + std::log(3.0), 1.0, 1.0}}) {
    const KesFlt n = static_cast<KesFlt>(logs.size());
    MeanVarianceLog(logs, mean, &variance);
    EXPECT_NEAR(mean, 2000.0 + std::log(4.0 / n), 1e-9);
    // In units of exp(2000) the values are 1 and 3: their sum is 4, that of their squares 10. The
    // variance 10 / n - (4 / n)^2 is 1 for two values and 1.5 for four, where the two small ones
    // don't show.
    EXPECT_NEAR(variance, 4000.0 + std::log(10.0 / n - 16.0 / n / n), 1e-9);
  }

  KesFlt harmonic = 0.0;
  EXPECT_EQ(HarmonicArithmeticMeanOnLogs(std::vector<KesFlt>{-1000.0, -1000.0 + std::log(3.0)},
                                         mean, harmonic),
            NO_ERROR);
  // In units of exp(-1000) the values are 1 and 3, with arithmetic mean 2 and harmonic mean 2 / (1
  // + 1 / 3) = 1.5.
  EXPECT_NEAR(mean, -1000.0 + std::log(2.0), 1e-9);
  EXPECT_NEAR(harmonic, -1000.0 + std::log(1.5), 1e-9);
  EXPECT_EQ(HarmonicArithmeticMeanOnLogs(std::vector<KesFlt>{500.0, 0.0}, mean, harmonic),
            NO_ERROR);
  // The first value lies 500 above the reference, which takes the branch that moves the reference.
  EXPECT_NEAR(mean, 500.0 - std::log(2.0), 1e-9);
  EXPECT_EQ(HarmonicArithmeticMeanOnLogs(std::vector<KesFlt>{6000.0, 0.0}, mean, harmonic), ERROR);
  // 6000 is more than 5000 above the reference 0 and is left out, so the mean is that of the other
  // value alone.
  EXPECT_NEAR(mean, 0.0, 1e-9);
}

// Follows SampleSizeOfRun one covariance at a time, without blocks and without its limit on the
// lags, which runs this short don't reach.
KesFlt PlainSampleSize(const std::vector<KesFlt>& values) {
  const int n = static_cast<int>(values.size());
  const KesFlt mean = std::accumulate(values.begin(), values.end(), 0.0) / n;
  const auto covariance = [&](int lag) {
    KesFlt sum = 0.0;
    for (int i = 0; i + lag < n; ++i) sum += (values[i + lag] - mean) * (values[i] - mean);
    return sum / (n - lag);
  };
  KesFlt sum = covariance(0);
  // Here `lag` is the second of its pair: 1 and 2, then 3 and 4. The bound gives the same pairs as
  // lag + 1 < numLags there.
  for (int lag = 2; lag < n - 1; lag += 2) {
    const KesFlt pair = covariance(lag - 1) + covariance(lag);
    if (pair <= 0.0) break;
    sum += 2.0 * pair;
  }
  return n * covariance(0) / sum;
}

TEST(SummaryStatisticsTest, SampleSizesFollowTheFormula) {
  std::mt19937 random(3);
  std::normal_distribution<> normal;
  // Up to 7 values, the loop for the last places does all the work in GetAutocovariances; longer
  // runs use both loops.
  for (int n = 2; n < 60; ++n) {
    std::vector<KesFlt> walk(n);
    KesFlt value = 0.0;
    // Each sample adds a step to the one before, so neighbours are alike and covariances at
    // greater lags tend to count.
    for (KesFlt& sample : walk) sample = value += normal(random);
    const KesFlt expected = PlainSampleSize(walk);
    EXPECT_NEAR(EstimatedSampleSize({walk})[0], expected, 1e-9 * expected) << n;
  }
}

TEST(SummaryStatisticsTest, CorrelatedSamplesCountLess) {
  // Autoregression with factor r has n (1 - r) / (1 + r) independent samples.
  std::mt19937 random(5);
  std::normal_distribution<> normal;
  for (const KesFlt factor : {0.0, 0.6, 0.9}) {
    std::vector<KesFlt> chain(200000);
    KesFlt value = 0.0;
    for (KesFlt& sample : chain) sample = value = factor * value + normal(random);
    // Gives 200000, 50000 and about 10526 for the three factors. The estimate is random, hence the
    // wide tolerance of a tenth.
    const KesFlt expected = 200000.0 * (1.0 - factor) / (1.0 + factor);
    EXPECT_NEAR(EstimatedSampleSize({chain})[0], expected, 0.1 * expected);
  }
  // Two values leave no pair of lags to add, so the size is their number.
  EXPECT_DOUBLE_EQ(EstimatedSampleSize({Counted(2)})[0], 2.0);
  EXPECT_DOUBLE_EQ(EstimatedSampleSize({Counted(1)})[0], 1.0);
}

TEST(SummaryStatisticsTest, ScaleReductionComparesRuns) {
  const std::vector<KesFlt> run = Counted(10);
  const std::vector<KesFlt> constant(10, 3.0);
  std::vector<KesFlt> shifted = run;
  for (KesFlt& value : shifted) value += 10.0;
  // Equal means leave only the share (10 - 1) / 10 under the root.
  EXPECT_DOUBLE_EQ(PotentialScaleReduction({run, run}), std::sqrt(0.9));
  // The runs' means differ by 10: variance 50; within the runs it is 55 / 6.
  EXPECT_DOUBLE_EQ(PotentialScaleReduction({run, shifted}),
                   std::sqrt(50.0 / (55.0 / 6.0) * 1.5 + 0.9));
  EXPECT_EQ(PotentialScaleReduction({constant, constant}), -1.0);
  std::vector<KesFlt> rounded = constant;
  // Moves every third value to the next double above 3. The variance this makes is far below
  // 9e-26, the square of 1e-13 times the mean, so the runs still count as constant.
  for (std::size_t i = 0; i < rounded.size(); i += 3) rounded[i] = std::nextafter(3.0, 4.0);
  EXPECT_EQ(PotentialScaleReduction({constant, rounded}), -1.0);
  EXPECT_EQ(PotentialScaleReduction({run, Counted(1)}), -1.0);
}

TEST(SummaryStatisticsTest, IntervalsHold95PercentOfTheValues) {
  KesFlt lower = 0.0;
  KesFlt upper = 0.0;
  KesFlt median = 0.0;
  std::vector<KesFlt> values = Counted(10);
  LowerUpperMedianHPD(values, lower, upper, median);
  // 95% of 10 is 9.5, rounded to 10, so the interval takes in all values.
  EXPECT_EQ(lower, 1.0);
  EXPECT_EQ(upper, 10.0);
  values = Counted(100);
  LowerUpperMedianHPD(values, lower, upper, median);
  // Each of the six windows of 95 values spans 94, and the first one wins.
  EXPECT_EQ(lower, 1.0);
  EXPECT_EQ(upper, 95.0);
  EXPECT_EQ(median, 51.0);
  values[0] = -50.0;  // now the first window is the widest
  LowerUpperMedianHPD(values, lower, upper, median);
  // The first window now spans 145, so the next one, from 2 to 96, is the shortest.
  EXPECT_EQ(lower, 2.0);
  LowerUpperMedian(values, lower, upper, median);
  // The shares 2.5 and 97.5 are cut to places 2 and 97, which hold 3 and 98.
  EXPECT_EQ(lower, 3.0);
  EXPECT_EQ(upper, 98.0);
}

TEST(SummaryStatisticsTest, PoolsAllRuns) {
  const std::vector<KesFlt> first = {1.0, 5.0};
  const std::vector<KesFlt> second = {3.0, 7.0};
  const SummaryStats summary = GetSummary({first, second}, YES);
  EXPECT_DOUBLE_EQ(summary.mean, 4.0);
  // The deviations of 1, 5, 3 and 7 from 4 have squares 9, 1, 1 and 9, divided by 3.
  EXPECT_DOUBLE_EQ(summary.variance, 20.0 / 3.0);
  // Sorted, the pool is 1, 3, 5, 7, and place 4 / 2 holds 5.
  EXPECT_EQ(summary.median, 5.0);
  EXPECT_DOUBLE_EQ(summary.minESS, 2.0);
  const std::vector<int> counts = {4, 2};
  EXPECT_DOUBLE_EQ(GetIntSummary({counts}).mean, 3.0);
}

}  // namespace
}  // namespace kestrel

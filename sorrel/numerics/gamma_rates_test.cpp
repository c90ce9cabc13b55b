/*
 * Checks the discrete gamma rates against numerical integration and the special functions against
 * known values. The integral is independent of the code under test, so it can confirm both the
 * class limits from PointChi2 and the mean rate within each class.
 */
#include "sorrel/numerics/gamma_rates.hpp"

#include <algorithm>
#include <cmath>
#include <vector>

#include <gtest/gtest.h>

namespace sorrel {
namespace {

// The integral of x^extraPower over the gamma distribution with shape and rate `alpha` up to `end`,
// by Simpson's rule. For small shapes x = t^(1/alpha) removes the pole at 0.
double GammaIntegral(double end, double alpha, double extraPower) {
  // Has to be even for Simpson's rule.
  constexpr int kSteps = 20000;
  const double power = std::min(alpha, 1.0);
  const double endOfT = std::pow(end, power);
  double sum = 0.0;
  for (int i = 0; i <= kSteps; ++i) {
    const double x = std::pow(endOfT * i / kSteps, 1.0 / power);
    // The density without its constant factor, times dx/dt = x^(1 - power) / power. For shapes
    // below 1 the power of x cancels, which leaves a finite value at 0.
    const double value = std::exp(-alpha * x) * std::pow(x, alpha - power + extraPower) / power;
    // Simpson's weights: 1 at the ends, 4 at odd steps and 2 at even ones.
    sum += value * (i == 0 || i == kSteps ? 1 : i % 2 == 0 ? 2 : 4);
  }
  return sum * endOfT / kSteps / 3.0 * std::pow(alpha, alpha) / std::tgamma(alpha);
}

class DiscreteGammaTest : public testing::TestWithParam<double> {};

TEST_P(DiscreteGammaTest, GivesEachClassItsMeanOrItsMedian) {
  const double alpha = GetParam();
  constexpr int kClasses = 5;
  std::vector<double> probabilities(kClasses);
  std::vector<double> rates(kClasses);

  DiscreteGamma(probabilities, rates, alpha, alpha, false);
  double before = 0.0;
  for (int i = 0; i < kClasses; ++i) {
    EXPECT_EQ(probabilities[i], 0.2);
    // The last class has no upper limit to integrate to; its mean is checked after the loop.
    if (i + 1 == kClasses) break;
    // If x has shape and rate alpha, 2 * alpha * x is chi-square distributed with 2 * alpha
    // degrees of freedom.
    const double cut = PointChi2((i + 1.0) / kClasses, 2.0 * alpha) / (2.0 * alpha);
    EXPECT_NEAR(GammaIntegral(cut, alpha, 0.0), (i + 1.0) / kClasses, 1e-5);
    const double meanBelow = GammaIntegral(cut, alpha, 1.0);
    // The part of the mean that falls into this class, divided by its probability of 1/5.
    EXPECT_NEAR(rates[i], (meanBelow - before) * kClasses, 1e-4);
    before = meanBelow;
  }
  // The whole distribution has mean 1, so the last class gets what the others leave.
  EXPECT_NEAR(rates[4], (1.0 - before) * kClasses, 1e-4);

  DiscreteGamma(probabilities, rates, alpha, alpha, true);
  double sum = 0.0;
  for (const double rate : rates) sum += rate;
  EXPECT_NEAR(sum, kClasses, 1e-12);
  // The medians of classes 1 and 3 lie at probabilities 0.3 and 0.7. Their quotient is free of the
  // factor that scales the rates to a mean of 1.
  EXPECT_NEAR(rates[3] / rates[1], PointChi2(0.7, 2.0 * alpha) / PointChi2(0.3, 2.0 * alpha), 1e-9);
}
INSTANTIATE_TEST_SUITE_P(Shapes, DiscreteGammaTest, testing::Values(0.15, 0.5, 1.0, 4.0, 60.0));

TEST(DiscreteGammaTest, KeepsOneClassAtRateOne) {
  std::vector<double> probability(1);
  std::vector<double> rate(1);
  // A single class must have rate 1 even when medians are asked for, although the median for shape
  // 0.3 is lower.
  DiscreteGamma(probability, rate, 0.3, 0.3, true);
  EXPECT_EQ(rate[0], 1.0);
  EXPECT_EQ(probability[0], 1.0);
}

TEST(SpecialFunctionsTest, MatchKnownValues) {
  EXPECT_NEAR(PointChi2(0.95, 1), 3.841459, 1e-5);
  // With 2 degrees of freedom the distribution is exponential with mean 2, hence the median 2 ln
  // 2.
  EXPECT_NEAR(PointChi2(0.5, 2), 2.0 * std::log(2.0), 1e-6);
  // -1 marks a probability too close to 0, and further down a negative argument.
  EXPECT_EQ(PointChi2(0.000001, 4), -1.0);
  EXPECT_NEAR(PointNormal(0.975), 1.959964, 1e-6);
  EXPECT_NEAR(PointNormal(0.025), -1.959964, 1e-6);
  EXPECT_NEAR(IncompleteGamma(1, 1, 0), 1.0 - std::exp(-1.0), 1e-8);
  EXPECT_NEAR(IncompleteGamma(2, 1, 0), 1.0 - std::exp(-2.0), 1e-8);
  EXPECT_EQ(IncompleteGamma(-1, 1, 0), -1.0);
  EXPECT_NEAR(LnGamma(0.5), std::lgamma(0.5), 1e-9);
  EXPECT_NEAR(LnGamma(10), std::lgamma(10), 1e-9);
}

}  // namespace
}  // namespace sorrel

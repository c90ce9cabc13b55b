/*
 * Checks the classes in two ways: against integrals worked out here without the code under test,
 * and against fixed values. The functions underneath are then tested one by one, with arguments
 * chosen to reach their different formulas, their special return values and the limits of their
 * precision.
 */
#include "common/numerics/gamma_rates.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <string>
#include <vector>

#include <gmock/gmock.h>

namespace common {
namespace {

using testing::DoubleNear;
using testing::Pointwise;

// The integral of x^extraPower over the gamma distribution with shape and rate `alpha` up to `end`,
// by Simpson's rule. For small shapes x = t^(1/alpha) removes the pole at 0.
double GammaIntegral(double end, double alpha, double extraPower) {
  constexpr int kSteps = 20000;
  // Shapes of 1 and more have no pole, so the power is 1 and t is x itself.
  const double power = std::min(alpha, 1.0);
  const double endOfT = std::pow(end, power);
  double sum = 0.0;
  for (int i = 0; i <= kSteps; ++i) {
    const double x = std::pow(endOfT * i / kSteps, 1.0 / power);
    // Since dx = x^(1 - power) / power dt, the density's x^(alpha - 1) becomes x^(alpha - power).
    // For small shapes that is x^0, finite at 0.
    const double value = std::exp(-alpha * x) * std::pow(x, alpha - power + extraPower) / power;
    // Simpson's weights 1, 4, 2, ..., 4, 1 need an even number of steps.
    sum += value * (i == 0 || i == kSteps ? 1 : i % 2 == 0 ? 2 : 4);
  }
  // The density's constant factor is left out of the sum and applied once here.
  return sum * endOfT / kSteps / 3.0 * std::pow(alpha, alpha) / std::tgamma(alpha);
}

class GammaClassesTest : public testing::TestWithParam<double> {};

TEST_P(GammaClassesTest, HaveTheirMeanOrTheirMedian) {
  const double alpha = GetParam();
  constexpr int kClasses = 5;
  std::vector<double> rates(kClasses);
  // Shape and rate are equal, so the distribution's mean is 1.
  DiscreteGamma(rates, alpha, alpha, false);
  double before = 0.0;
  for (int i = 0; i + 1 < kClasses; ++i) {
    const double cut = PointChi2((i + 1.0) / kClasses, 2.0 * alpha) / (2.0 * alpha);
    // Tests the cut by itself, so that a wrong quantile isn't mistaken for a wrong mean.
    EXPECT_NEAR(GammaIntegral(cut, alpha, 0.0), (i + 1.0) / kClasses, 1e-5);
    const double meanBelow = GammaIntegral(cut, alpha, 1.0);
    // The integral of x between two cuts, divided by the class's probability of 1/5, is the mean
    // within the class.
    EXPECT_NEAR(rates[i], (meanBelow - before) * kClasses, 1e-4);
    before = meanBelow;
  }
  // The last class has no upper cut; it gets what the others leave of the total mean of 1.
  EXPECT_NEAR(rates[4], (1.0 - before) * kClasses, 1e-4);

  DiscreteGamma(rates, alpha, alpha, true);
  EXPECT_NEAR(std::accumulate(rates.begin(), rates.end(), 0.0), kClasses, 1e-12);
  // Classes 1 and 3 of five have their medians at probabilities 0.3 and 0.7. The ratio is compared
  // because the common scaling cancels out of it.
  EXPECT_NEAR(rates[3] / rates[1], PointChi2(0.7, 2.0 * alpha) / PointChi2(0.3, 2.0 * alpha), 1e-9);
}
// Shapes below 1 have a pole at 0, shape 1 is the exponential distribution, and larger ones have a
// peak.
INSTANTIATE_TEST_SUITE_P(Shapes, GammaClassesTest, testing::Values(0.15, 0.5, 1.0, 4.0, 60.0));

struct RatesCase {
  std::string name;
  double alpha, beta;
  bool median;
  std::vector<double> rates;
};
class DiscreteGammaTest : public testing::TestWithParam<RatesCase> {};

TEST_P(DiscreteGammaTest, GivesTheRatesOfEquallyLikelyCategories) {
  const RatesCase& test = GetParam();
  std::vector<double> rates(test.rates.size());
  DiscreteGamma(rates, test.alpha, test.beta, test.median);
  EXPECT_THAT(rates, Pointwise(DoubleNear(3e-7), test.rates));
  // Much tighter than the single rates: errors in the cuts move weight between neighbouring
  // classes but cancel in the sum, and medians are scaled to the mean.
  EXPECT_NEAR(std::accumulate(rates.begin(), rates.end(), 0.0) / static_cast<double>(rates.size()),
              test.alpha / test.beta, 1e-12);
}
// HugeShape takes the shortcut for equal rates. In MediansOfTinyShape all quantiles vanish, so the
// last class receives the whole sum, 4 * 1.
INSTANTIATE_TEST_SUITE_P(
    Rates, DiscreteGammaTest,
    testing::Values(
        RatesCase{"One", 2.0, 4.0, false, {0.5}}, RatesCase{"MedianOfOne", 2.0, 4.0, true, {0.5}},
        RatesCase{"Means", 0.5, 0.5, false, {0.0333877534, 0.251915918, 0.820268482, 2.89442785}},
        RatesCase{"SmallShape", 0.05, 0.05, false, {5e-13, 1.06169e-6, 0.00529932389, 3.99469961}},
        RatesCase{
            "LargeShape", 200, 200, false, {0.911604387, 0.975636045, 1.02150705, 1.09125252}},
        RatesCase{"OtherMean",
                  2.0,
                  4.0,
                  false,
                  {0.127482767, 0.274600627, 0.421323789, 0.615426671, 1.06116615}},
        RatesCase{"HugeShape", 1e20, 1e20, false, {1, 1, 1, 1}},
        RatesCase{"Medians", 0.5, 0.5, true, {0.0290777548, 0.280714537, 0.924773065, 2.76543464}},
        RatesCase{"MediansOfOtherMean", 2.0, 4.0, true, {0.194270143, 0.44600644, 0.859723417}},
        RatesCase{"MediansOfTinyShape", 1e-4, 1e-4, true, {0, 0, 0, 4}}),
    [](const auto& test) { return test.param.name; });

// `parameter` is the shape in one test and the degrees of freedom in another.
struct Point {
  double x, parameter, expected;
};

TEST(GammaFunctionsTest, LogarithmOfTheGammaFunction) {
  // Arguments below 7 are shifted up before the series is used; 7.0 is the first that isn't.
  for (const auto& [x, expected] : {std::pair{1e-5, 11.5129196929},
                                    {0.5, 0.572364942925},
                                    {1.0, 0.0},
                                    {6.5, 5.66256205986},
                                    {7.0, 6.57925121201}}) {
    EXPECT_NEAR(LnGamma(x), expected, 3e-11) << x;
  }
  // The result is about 1.3e7, so the tolerance is wider than above.
  EXPECT_NEAR(LnGamma(1e6), 12815504.5691, 1e-4);
}

TEST(GammaFunctionsTest, IncompleteGammaFunction) {
  // The first three return early. The pairs 3, 1 and 50, 40 use the continued fraction, the
  // remaining ones the series; 3, 1 can be checked by hand as 1 - exp(-3).
  for (const auto& [x, alpha, expected] : {Point{0, 2, 0},
                                           {-1, 2, -1},
                                           {1, 0, -1},
                                           {1e-6, 0.001, 0.986848133694},
                                           {0.9, 0.05, 0.986386426035},
                                           {0.9, 5, 0.00234412256628},
                                           {3, 1, 0.950212931632},
                                           {30, 40, 0.0462530376458},
                                           {50, 40, 0.935429631079},
                                           {99000, 100000, 0.000757419921175}}) {
    EXPECT_NEAR(IncompleteGamma(x, alpha, LnGamma(alpha)), expected, 1e-8) << x << ", " << alpha;
  }
}

TEST(GammaFunctionsTest, NormalQuantile) {
  // Both ends give -9999, the upper one too, as the sign is applied only after that check.
  for (const auto& [probability, expected] : {std::pair{1e-21, -9999.0},
                                              {1.0, -9999.0},
                                              {1e-15, -7.94134532617},
                                              {0.025, -1.95996398454},
                                              {0.5, 0.0},
                                              {0.8, 0.841621233573},
                                              {0.999, 3.09023230617}}) {
    EXPECT_NEAR(PointNormal(probability), expected, 2e-8) << probability;
  }
}

// The cases start from each of the three approximations.
TEST(GammaFunctionsTest, ChiSquareQuantile) {
  // The first case returns its guess unrefined because it is practically 0. The last three are
  // refused: two for their probability, one for having no degrees of freedom.
  for (const auto& [probability, degrees, expected] : {Point{0.5, 0.002, 0},
                                                       {0.5, 0.2, 0.001186782209},
                                                       {0.9, 0.2, 0.5323091075},
                                                       {0.999, 0.2, 6.727354023},
                                                       {0.95, 1, 3.841458821},
                                                       {0.01, 5, 0.5542980767},
                                                       {0.99999, 10, 41.29615797},
                                                       {0.05, 200, 168.2785544},
                                                       {1e-6, 1, -1},
                                                       {0.999999, 1, -1},
                                                       {0.5, 0, -1}}) {
    EXPECT_NEAR(PointChi2(probability, degrees), expected, 1e-6) << probability << ", " << degrees;
  }
  // For many degrees of freedom the median is close to v - 2/3.
  EXPECT_NEAR(PointChi2(0.5, 1e6), 999999.3333, 1e-3);
}

TEST(GammaFunctionsTest, ChiSquareQuantileEndsWhereItsDistributionIsTooFlat) {
  // Nearly all the probability lies close to 0 here, so ch can move noticeably while the
  // distribution function hardly changes; hence the wide tolerance.
  EXPECT_NEAR(PointChi2(0.999996584860286, 2.716897587649201e-05), 1.8398, 2e-4);
}

}  // namespace
}  // namespace common

/*
 * Integrates each density numerically and compares the sum, mean and variance with the known ones,
 * and the running sum with the distribution function where there is one. The bivariate density is
 * summed over a grid for its correlation, and the Poisson probabilities are compared with their
 * formula. Further tests cover values that Dgamma replaces and parameters that end the run.
 */
#include "sorrel/toolbox/numerics/distributions.hpp"

#include <cmath>
#include <functional>
#include <limits>
#include <string>

#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

// One distribution to integrate; its name becomes part of the test's name, so it must be unique
// and made of letters and digits.
struct DensityCase {
  std::string name;
  std::function<double(double)> density;
  std::function<double(double)> cdf;  // none: only mean and variance are checked
  double low, high;                   // nearly all of the distribution
  double mean, var;
};
class DensityTest : public testing::TestWithParam<DensityCase> {};

TEST_P(DensityTest, HasItsMomentsAndItsDistributionFunction) {
  constexpr int kSteps = 20000;
  const DensityCase& test = GetParam();
  const double width = (test.high - test.low) / kSteps;
  double sum = 0.0;
  double mean = 0.0;
  double square = 0.0;
  for (int i = 0; i < kSteps; ++i) {
    // The middle of the step, which makes the error of the sum shrink with the square of the
    // width.
    const double x = test.low + (i + 0.5) * width;
    const double share = test.density(x) * width;
    sum += share;
    mean += share * x;
    square += share * x * x;
    if (i % 1000 == 0 && test.cdf) {
      // After this step the sum reaches the step's right edge, half a width past x, so the
      // distribution function is asked there. It is compared at 20 of the 20000 steps.
      EXPECT_NEAR(test.cdf(x + width / 2), sum, 1e-6);
    }
  }
  EXPECT_NEAR(sum, 1.0, 1e-6);
  EXPECT_NEAR(mean, test.mean, 1e-5);
  // The variance is the mean of the squares less the square of the mean.
  EXPECT_NEAR(square - mean * mean, test.var, 1e-4);
}
// Expected moments follow from the parameters: shape 3 and scale 0.5 give mean 1.5 and variance
// 0.75, and a rate of 0.5 gives mean 2 and variance 4. PoissonCurve pairs the gamma density of
// shape 4 and scale 1 with CDF_Pois, which integrates that same curve.
INSTANTIATE_TEST_SUITE_P(
    All, DensityTest,
    testing::Values(DensityCase{"Normal", [](double x) { return Dnorm(x, 1.0, 2.0); },
                                [](double x) { return CDF_Normal(x, 1.0, 2.0); }, -15, 17, 1, 4},
                    DensityCase{"NormalMoments", [](double x) { return Dnorm_Moments(x, 1, 4); },
                                nullptr, -15, 17, 1, 4},
                    DensityCase{"Exponential", [](double x) { return Dexp(x, 0.5); }, nullptr, 0,
                                50, 2, 4},
                    DensityCase{"Gamma", [](double x) { return Dgamma(x, 3.0, 0.5); },
                                [](double x) { return CDF_Gamma(x, 3.0, 0.5); }, 0, 20, 1.5, 0.75},
                    DensityCase{"GammaMoments", [](double x) { return Dgamma_Moments(x, 3, 2); },
                                nullptr, 0, 40, 3, 2},
                    DensityCase{"PoissonCurve", [](double x) { return Dgamma(x, 4.0, 1.0); },
                                [](double x) { return CDF_Pois(x, 4.0); }, 0, 40, 4, 4}),
    [](const auto& test) { return test.param.name; });

TEST(BivariateNormalTest, HasTheCorrelation) {
  constexpr double kStep = 0.05;
  double sum = 0.0;
  double product = 0.0;
  for (double x = -8; x < 8; x += kStep) {
    for (double y = -8; y < 8; y += kStep) {
      // x and y are in standard deviations from the means 1 and 2. The second deviation is 2, so a
      // cell of the grid has the area 2 * kStep * kStep, and the mean of x * y is the correlation
      // itself.
      const double share =
          Bivariate_Normal_Density(1 + x, 2 + 2 * y, 1, 2, 1, 2, 0.6) * 2 * kStep * kStep;
      sum += share;
      product += share * x * y;
    }
  }
  EXPECT_NEAR(sum, 1.0, 1e-6);
  EXPECT_NEAR(product, 0.6, 1e-6);
}

TEST(DpoisTest, GivesThePoissonProbabilities) {
  EXPECT_NEAR(Dpois(0, 2.0), std::exp(-2.0), 1e-9);
  // The probability of 3 is exp(-2) * 2^3 / 3!.
  EXPECT_NEAR(Dpois(3, 2.0), std::exp(-2.0) * 8 / 6, 1e-9);
}

// A call whose argument is out of range, with the value it should still give and the exact text it
// should print.
struct WarningCase {
  std::string name;
  std::function<double()> call;
  double value;
  std::string output;
};
class WarningTest : public testing::TestWithParam<WarningCase> {};

TEST_P(WarningTest, GoesOnWithAnotherValue) {
  testing::internal::CaptureStdout();
  EXPECT_DOUBLE_EQ(GetParam().call(), GetParam().value);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), GetParam().output);
}
// The expected values come from calls with the replacement itself: 1e-10 is not below the limit,
// so it passes without a warning. The infinite case has a scale of 1e10, because with a small
// scale the density at 1e10 would be 0 and show nothing.
INSTANTIATE_TEST_SUITE_P(
    Values, WarningTest,
    testing::Values(WarningCase{"Negative", [] { return Dgamma(-1, 2, 1); }, 0.0, ""},
                    WarningCase{"Zero", [] { return Dgamma(0, 2, 1); }, Dgamma(1e-10, 2, 1),
                                "\n. WARNING: small value of x -> x = 0"},
                    WarningCase{
                        "Infinite",
                        [] { return Dgamma(std::numeric_limits<double>::infinity(), 2, 1e10); },
                        Dgamma(1e10, 2, 1e10), "\n. WARNING: huge value of x -> x = INF"}),
    [](const auto& test) { return test.param.name; });

TEST(DistributionsTest, RefuseParametersThatMakeNoSense) {
  // Keeps the messages of the refused calls out of the test's own output; they are fetched at the
  // end to close the capture and not compared.
  testing::internal::CaptureStdout();
  EXPECT_THROW(Dgamma(1, -1, 1), RunEnd);
  EXPECT_THROW(Dgamma_Moments(1, 1, 0), RunEnd);
  EXPECT_THROW(Dpois(-1, 1), RunEnd);
  EXPECT_THROW(CDF_Pois(1, 0), RunEnd);
  testing::internal::GetCapturedStdout();
}

}  // namespace
}  // namespace sorrel

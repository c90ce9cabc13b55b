/*
 * Checks the random draws by their statistics, with fixed seeds so that a run can be repeated.
 * Means, spreads and covariances are compared with the theoretical ones within tolerances that
 * suit the number of draws, and truncated draws are held to their bounds one by one.
 */
#include "sorrel/toolbox/numerics/random_variates.hpp"

#include <cmath>
#include <functional>
#include <numbers>
#include <string>

#include <gtest/gtest.h>

#include "sorrel/base/random.hpp"
#include "sorrel/toolbox/numerics/small_matrices.hpp"

namespace sorrel {
namespace {

constexpr int kDraws = 20000;

// A way to draw, with the mean and standard deviation that theory gives for it.
struct VariateCase {
  std::string name;
  std::function<double()> draw;
  double mean, sd;
};
class VariateTest : public testing::TestWithParam<VariateCase> {};

TEST_P(VariateTest, HasItsMeanAndVariance) {
  SeedRandom(11);
  std::vector<double> draws(kDraws);
  for (double& draw : draws) draw = GetParam().draw();
  const double sd = GetParam().sd;
  // Allows four standard errors: for a standard deviation of 2 that is 8 / sqrt(20000), about
  // 0.057.
  EXPECT_NEAR(Mean(draws), GetParam().mean, 4 * sd / std::sqrt(kDraws));
  EXPECT_NEAR(std::sqrt(Var(draws)), sd, 0.05 * sd);
}
// A gamma draw has the variance shape * scale^2, here 2.5 * 4 = 10. The shape 0.3 has no whole
// part, so that case rests on Ahrensdietergamma alone. The truncated case gives its bounds in
// reverse and starts at the mean.
INSTANTIATE_TEST_SUITE_P(
    All, VariateTest,
    testing::Values(VariateCase{"Normal", [] { return Rnorm(3, 2); }, 3, 2},
                    VariateCase{"Exponential", [] { return Rexp(0.5); }, 2, 2},
                    VariateCase{"Gamma", [] { return Rgamma(2.5, 2); }, 5, std::sqrt(10.0)},
                    VariateCase{"SmallGamma", [] { return Rgamma(0.3, 1); }, 0.3, std::sqrt(0.3)},
                    // Half a normal distribution.
                    VariateCase{"Truncated", [] { return Rnorm_Trunc(1, 2, 40, 1); },
                                1 + 2 * std::sqrt(2 / std::numbers::pi),
                                2 * std::sqrt(1 - 2 / std::numbers::pi)}),
    [](const auto& test) { return test.param.name; });

TEST(RnormTruncTest, StaysBetweenItsBounds) {
  SeedRandom(3);
  // The outer bounds lie far in the tails. At 12 the normal distribution function already rounds
  // to 1, so both ends of the interval have nearly the same probability.
  for (const double bound : {-30.0, -9.0, -1.0, 0.0, 5.0, 12.0}) {
    for (int i = 0; i < 1000; ++i) {
      const double draw = Rnorm_Trunc(0, 1, bound + 1.5, bound);
      ASSERT_GE(draw, bound);
      ASSERT_LE(draw, bound + 1.5);
    }
  }
}

TEST(RnormMultidTest, HasTheCovariances) {
  SeedRandom(5);
  const std::vector<double> mean{1, -2, 0};
  // The matrix has to be symmetric; its negative entry checks that signs survive the factoring.
  const std::vector<double> cov{4, 1, -1, 1, 2, 0.5, -1, 0.5, 3};
  std::vector<double> sums(3);
  std::vector<double> products(9);
  for (int draw = 0; draw < kDraws; ++draw) {
    const std::vector<double> x = Rnorm_Multid(mean, cov, 3);
    for (int i = 0; i < 3; ++i) {
      sums[i] += x[i] / kDraws;
      // Deviations are taken from the true mean, so dividing by the number of draws gives the
      // covariance without a correction.
      for (int j = 0; j < 3; ++j) products[i * 3 + j] += (x[i] - mean[i]) * (x[j] - mean[j]);
    }
  }
  // The largest variance is 4, so a mean has a standard error of at most 0.014, and 0.06 is over
  // four of them.
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(sums[i], mean[i], 0.06);
  for (int i = 0; i < 9; ++i) EXPECT_NEAR(products[i] / kDraws, cov[i], 0.15);
}

TEST(RnormMultidTruncTest, KeepsEveryCoordinateInItsInterval) {
  SeedRandom(6);
  const std::vector<double> low{0, -1};
  const std::vector<double> high{1, 5};
  for (int draw = 0; draw < 1000; ++draw) {
    // The upper bounds are passed before the lower ones, as the parameters b2 and b1 stand. The
    // covariance 0.8 makes the bounds of the second draw depend on the first.
    const std::vector<double> x = Rnorm_Multid_Trunc(
        std::vector<double>{0.5, 3}, std::vector<double>{1, 0.8, 0.8, 1}, high, low, 2);
    for (int i = 0; i < 2; ++i) {
      // The bounds are kept for z; computing x from it again can add a rounding error, hence the
      // slack.
      ASSERT_GE(x[i], low[i] - 1e-9);
      ASSERT_LE(x[i], high[i] + 1e-9);
    }
  }
}

}  // namespace
}  // namespace sorrel

/*
 * Runs the search as a caller would, on functions with known minima, and checks each trial as well
 * as the result.
 */
#include "common/numerics/brent_search.hpp"

#include <functional>
#include <string>

#include <gtest/gtest.h>

namespace common {
namespace {

struct MinimumCase {
  std::string name;
  std::function<double(double)> f;
  double lower, start, upper, minimum;
};
class BrentSearchTest : public testing::TestWithParam<MinimumCase> {};

TEST_P(BrentSearchTest, FindsTheMinimum) {
  const MinimumCase& function = GetParam();
  // The larger step shows that the caller's spacing is kept and bounds the precision.
  for (const double smallestStep : {BrentSearch::kSmallestStep, 1e-3}) {
    BrentSearch search(function.lower, function.start, function.upper, 1e-9,
                       function.f(function.start), smallestStep);
    int trials = 0;
    for (; !search.Settled(); ++trials) {
      const double u = search.NextTrial();
      EXPECT_GE(u, function.lower);
      EXPECT_LE(u, function.upper);
      // The factor 0.99 leaves room for rounding in u.
      EXPECT_GE(std::abs(u - search.Best()), 0.99 * smallestStep);
      search.Add(u, function.f(u));
    }
    // The search stops with both bounds within two tolerances of the best point, hence the term
    // 2.0 * smallestStep.
    EXPECT_NEAR(search.Best(), function.minimum, 1e-6 + 2.0 * smallestStep);
    EXPECT_LT(trials, 80);
  }
}
// The exponential's slope, exp(x) - 3, is zero at ln 3; the corner has no smooth bottom for a
// parabola to fit.
INSTANTIATE_TEST_SUITE_P(
    Functions, BrentSearchTest,
    testing::Values(
        MinimumCase{"Parabola", [](double x) { return (x - 2) * (x - 2); }, -10, 5, 30, 2},
        MinimumCase{"SteepOnOneSide", [](double x) { return std::exp(x) - 3 * x; }, -50, -20, 9,
                    std::log(3.0)},
        MinimumCase{"Corner", [](double x) { return std::abs(x - 0.7); }, 0, 0.1, 4, 0.7}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace common

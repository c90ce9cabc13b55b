/*
 * Runs the search on functions with known minima, inside the limits and at either end, and checks
 * that no trial leaves the limits.
 */
#include "tarpan/optimise/bounded_search.hpp"

#include <cmath>
#include <functional>
#include <string>

#include <gmock/gmock.h>

namespace tarpan {
namespace {

struct BoundedSearchCase {
  std::string name;
  std::function<double(double)> function;
  double start;
  // The steep function is lowest where 5 * exp(-5 * x) = 1, at about 0.32. The falling and rising
  // ones have no flat place, so a limit must be found.
  double lowest;
};
class BoundedSearchTest : public testing::TestWithParam<BoundedSearchCase> {};

TEST_P(BoundedSearchTest, FindsTheLowestPlaceWithinItsLimits) {
  const auto& [name, function, start, lowest] = GetParam();
  // The second point lies below the first, so functions that fall towards higher values make the
  // search turn round.
  BoundedSearch search(start + 0.1, start - 0.1, -3.0, 5.0);
  int trials = 0;
  // The bound keeps a search that never settles from hanging the test.
  for (; !search.Settled() && trials < 100; ++trials) {
    EXPECT_GE(search.Trial(), -3.0);
    EXPECT_LE(search.Trial(), 5.0);
    search.Add(function(search.Trial()));
  }
  EXPECT_LT(trials, 40);
  EXPECT_NEAR(search.Best(), lowest, 1e-3);
  // Exact equality holds only if the best value belongs to the very place reported.
  EXPECT_EQ(search.BestValue(), function(search.Best()));
}
INSTANTIATE_TEST_SUITE_P(
    Functions, BoundedSearchTest,
    testing::Values(
        BoundedSearchCase{"Parabola", [](double x) { return (x - 1.5) * (x - 1.5); }, 0.0, 1.5},
        BoundedSearchCase{"SteepOnOneSide", [](double x) { return std::exp(-5 * x) + x; }, 4.0,
                          std::log(5.0) / 5},
        BoundedSearchCase{"Falling", [](double x) { return -x; }, 0.0, 5.0},
        BoundedSearchCase{"RisingFromTheLimit", [](double x) { return std::exp(x); }, -3.0, -3.0},
        BoundedSearchCase{"WithoutAValueInPlaces",
                          [](double x) { return x < 0.5 ? 1e300 : (x - 1) * (x - 1); }, 0.45, 1.0}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace tarpan

/*
 * Runs BFGS on a curved valley with a known lowest point and on a flat function that gives it no
 * reason to move.
 */
#include "sorrel/numerics/quasi_newton.hpp"

#include <vector>

#include <gtest/gtest.h>

namespace sorrel {
namespace {

TEST(BFGSTest, FollowsACurvedValleyToItsEnd) {
  std::vector<double> point{-1.2, 2.5};
  const auto height = [](std::span<double> p) {
    // The floor of the valley is where this is 0; its lowest point is (1.5, 2.25), at height 1000.
    const double across = p[1] - p[0] * p[0];
    return 1000.0 + 100.0 * across * across + (1.5 - p[0]) * (1.5 - p[0]);
  };
  const auto slopes = [](std::span<const double> p) {
    const double across = p[1] - p[0] * p[0];
    // The 0 marks the second derivative of the first coordinate as unknown.
    return Slopes{{-400.0 * p[0] * across - 2.0 * (1.5 - p[0]), 200.0 * across}, {0.0, 200.0}};
  };
  EXPECT_NEAR(BFGS(point, 1e-9, 1.0, {height, slopes}), 1000.0, 1e-7);
  EXPECT_NEAR(point[0], 1.5, 1e-3);
  EXPECT_NEAR(point[1], 2.25, 1e-3);
}

TEST(BFGSTest, StaysWhereNothingChanges) {
  std::vector<double> point{1.0, 2.0};
  const Landscape plain{[](std::span<double>) { return 7.0; },
                        [](std::span<const double>) {
                          return Slopes{{0.0, 0.0}, {0.0, 0.0}};
                        }};
  // A slope of 0 promises less than the tolerance, so the first pass ends the search.
  EXPECT_EQ(BFGS(point, 1e-5, 1.0, plain), 7.0);
  EXPECT_EQ(point, (std::vector<double>{1.0, 2.0}));
}

}  // namespace
}  // namespace sorrel

#include "sorrel/numerics/quasi_newton.hpp"

#include <vector>

#include <gtest/gtest.h>

namespace sorrel {
namespace {

TEST(BFGSTest, FollowsACurvedValleyToItsEnd) {
  std::vector<double> p{0.3, 2.5};
  const auto valley = [&p] {
    const double across = p[1] - p[0] * p[0];
    return 1000.0 + 100.0 * across * across + (1.5 - p[0]) * (1.5 - p[0]);
  };
  EXPECT_TRUE(BFGS(p, 1e-8, 1e-7, valley));
  EXPECT_NEAR(p[0], 1.5, 1e-2);
  EXPECT_NEAR(p[1], 2.25, 3e-2);
}

TEST(BFGSTest, ReportsAFunctionThatDoesNotChange) {
  std::vector<double> p{1.0, 2.0};
  EXPECT_FALSE(BFGS(p, 1e-5, 1e-7, [] { return 7.0; }));
  EXPECT_EQ(p, (std::vector<double>{1.0, 2.0}));
}

}  // namespace
}  // namespace sorrel

/*
 * Compares the interpolated derivatives with exact ones from a formula, and checks that known
 * points are used again.
 */
#include "tarpan/placement/slope_table.hpp"

#include <cmath>

#include <gtest/gtest.h>

namespace tarpan {
namespace {

TEST(SlopeTableTest, FollowsTheDerivatives) {
  // 30 of 100 sites differ between the ends, under the simplest model of change.
  int count = 0;
  // Counts its calls, which shows whether the table had to compute anything.
  const auto compute = [&](double branch) {
    ++count;
    const double z = std::exp(branch);
    const double same = 3.0 * z / (1.0 + 3.0 * z), different = -z / (1.0 - z);
    return BranchDerivatives{70.0 * same + 30.0 * different,
                             70.0 * same * (1.0 - same) + 30.0 * different * (1.0 - different)};
  };
  SlopeTable table;
  table.Clear();
  for (const double length : {2e-6, 0.01, 0.3, 0.3001, 5.0, 60.0}) {
    const BranchDerivatives found = table.Get(-length, compute), expected = compute(-length);
    EXPECT_NEAR(found.first, expected.first, 1e-7 * (10.0 + std::abs(expected.first)));
    EXPECT_NEAR(found.second, expected.second, 1e-4 * std::abs(expected.second) + 1e-9);
  }
  // 0.3002 lies between the same two points as 0.3, steps -61 and -60, so nothing new may be
  // computed.
  count = 0;
  table.Get(-0.3002, compute);
  EXPECT_EQ(count, 0);
}

}  // namespace
}  // namespace tarpan

/*
 * Compares Log with std::log from the smallest normal numbers almost to the largest, and close to
 * 1, then checks NaN and infinity.
 */
#include "common/simd/log.hpp"

#include <cmath>
#include <limits>

#include <gtest/gtest.h>

namespace common::simd {
namespace {

using Four = Pack<double, 4>;

Four LogOf(double a, double b, double c, double d) {
  const std::array<double, 4> values{a, b, c, d};
  return Log(Four::Load(values.data()));
}

TEST(LogTest, MatchesTheStandardLibrary) {
  for (double x = 2.3e-308; x < 1e307; x *= 1.37) {
    // The last two lanes approach 1 from above and below as x grows. Once they round to 1, the
    // expected logarithm and with it the tolerance are 0, so the result must be exactly 0.
    const Four logs = LogOf(x, x * 1.01, 1.0 + 1.0 / (1.0 + x), 1.0 - 1e-9 / (1.0 + x));
    const auto expectNear = [](double value, double expected) {
      EXPECT_NEAR(value, expected, 3e-16 * std::abs(expected));
    };
    expectNear(logs[0], std::log(x));
    expectNear(logs[1], std::log(x * 1.01));
    expectNear(logs[2], std::log(1.0 + 1.0 / (1.0 + x)));
    expectNear(logs[3], std::log(1.0 - 1e-9 / (1.0 + x)));
  }
  EXPECT_EQ(LogOf(1.0, 1.0, 1.0, 1.0)[2], 0.0);
}

TEST(LogTest, PassesOnWhatIsNoNumber) {
  const Four logs = LogOf(std::numeric_limits<double>::quiet_NaN(),
                          std::numeric_limits<double>::infinity(), 2.0, 3.0);
  EXPECT_TRUE(std::isnan(logs[0]));
  // Log adds x - x at the end, which is NaN for infinity.
  EXPECT_TRUE(std::isnan(logs[1]));
  EXPECT_DOUBLE_EQ(logs[2], std::log(2.0));
}

}  // namespace
}  // namespace common::simd

/*
 * Compares Exp with std::exp over nearly its whole range, then checks what it gives far below that
 * and for NaN.
 */
#include "common/simd/exp.hpp"

#include <array>
#include <cmath>

#include <gtest/gtest.h>

namespace common::simd {
namespace {

using Four = Pack<double, 4>;

TEST(ExpTest, MatchesTheStandardLibrary) {
  for (double x = -707.0; x < 700.0; x += 0.37) {
    // Four sizes at once: -707 also tries -7.07, -0.00707 and -7.07e-10.
    const std::array<double, 4> values{x, x / 100.0, x / 1e5, x / 1e12};
    const Four results = Exp(Four::Load(values.data()));
    for (int i = 0; i < 4; ++i) {
      const double expected = std::exp(values[i]);
      ASSERT_NEAR(results[i], expected, 3e-16 * expected) << values[i];
    }
  }
  EXPECT_EQ(Exp(Four(0.0))[2], 1.0);
}

TEST(ExpTest, VanishesFarBelowZeroAndPassesOnWhatIsNoNumber) {
  // Exp raises the input to -708, and e^-708 is about 3e-308.
  EXPECT_LT(Exp(Four(-1e300))[0], 1e-300);
  EXPECT_GE(Exp(Four(-1e300))[0], 0.0);
  EXPECT_TRUE(std::isnan(Exp(Four(std::nan("")))[0]));
}

}  // namespace
}  // namespace common::simd

/*
 * Checks the factorials against the standard library, the binomial coefficients against each other
 * by Pascal's rule, and the binomial probabilities by their sum and mean.
 */
#include "sorrel/toolbox/numerics/combinatorics.hpp"

#include <cmath>

#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

TEST(FactorialTest, AgreesWithTheGammaFunction) {
  // 100 is the last number that Factln keeps in its table and 101 the first beyond it.
  for (const int n : {0, 1, 2, 7, 100, 101, 500}) {
    EXPECT_NEAR(LnFact(n), std::lgamma(n + 1.0), 1e-9 * (1 + n)) << n;
    EXPECT_NEAR(Factln(n), std::lgamma(n + 1.0), 1e-8 * (1 + n)) << n;
    // A second call may take the stored value, which must be the same to the last bit.
    EXPECT_EQ(Factln(n), Factln(n));
  }
  EXPECT_THROW(Factln(-1), RunEnd);
}

// Each number is the sum of the two above it.
TEST(ChooseTest, GivesPascalsTriangle) {
  for (int n = 1; n <= 30; ++n) {
    for (int k = 1; k <= n; ++k) {
      // At k = n the last term asks for more things than there are and must be 0.
      EXPECT_EQ(Choose(n, k), Choose(n - 1, k - 1) + Choose(n - 1, k)) << n << " " << k;
      EXPECT_EQ(Bico(n, k), Choose(n, k)) << n << " " << k;
    }
  }
  EXPECT_EQ(Choose(5, 2), 10);
  EXPECT_EQ(Choose(5, 6), 0);
}

TEST(PbinomTest, SumsToOne) {
  double sum = 0.0;
  double mean = 0.0;
  for (int k = 0; k <= 12; ++k) {
    sum += Pbinom(12, k, 0.3);
    mean += k * Pbinom(12, k, 0.3);
  }
  EXPECT_NEAR(sum, 1.0, 1e-12);
  // The mean is 12 * 0.3.
  EXPECT_NEAR(mean, 3.6, 1e-12);
}

}  // namespace
}  // namespace sorrel

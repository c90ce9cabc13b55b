/*
 * Checks both ways to transition probabilities against a rate matrix whose answer is known
 * exactly, then the choice of order and halvings at chosen values. Within the loop the two ways
 * share the expected probabilities but differ in the scale of their derivatives.
 */
#include "kestrel/toolbox/matrix_exponential.hpp"

#include <cmath>
#include <vector>

#include <gtest/gtest.h>

#include "kestrel/numerics/eigensystem.hpp"

namespace kestrel {
namespace {

// Equal rates between four states: P(v) has a closed form.
DoubleMatrix EqualRates() {
  DoubleMatrix q(4);
  for (int i = 0; i < 4; ++i) {
    // Each row sums to 0, as a rate matrix must, and each state is left at rate 1. The eigenvalues
    // are 0 and three times -4/3, the latter giving the exponent in Decay.
    for (int j = 0; j < 4; ++j) q[i][j] = i == j ? -1.0 : 1.0 / 3.0;
  }
  return q;
}
KesFlt Decay(KesFlt length) { return std::exp(-4.0 / 3.0 * length); }

TEST(MatrixExponentialTest, BothWaysGiveTheClosedForm) {
  const DoubleMatrix q = EqualRates();
  EigenSystem system(4);
  // The decomposition gets a copy because q is needed unchanged for the series.
  DoubleMatrix copy = q;
  ASSERT_EQ(GetEigens(copy, system), kRealEigenvalues);
  // Four states need 4 * 4 * 4 products.
  std::vector<KesFlt> cijk(64);
  CalcCijk(cijk, system.vectors, system.inverse);
  constexpr KesFlt kRate = 2.0;
  // Length 0 must give the identity, and 50 the limit where every element is 0.25.
  for (const KesFlt v : {0.0, 1e-6, 0.1, 5.0, 50.0}) {
    for (const bool usesEigens : {false, true}) {
      SCOPED_TRACE(testing::Message() << v << (usesEigens ? " eigens" : " series"));
      DoubleMatrix p(4);
      DoubleMatrix first(4);
      DoubleMatrix second(4);
      if (usesEigens) {
        TiProbsUsingEigens(cijk, system.real, v, kRate, p, &first, &second);
      } else {
        TiProbsUsingPadeApprox(q, v, kRate, p, &first, &second);
      }
      const KesFlt decay = Decay(v * kRate);
      EXPECT_NEAR(p[1][1], 0.25 + 0.75 * decay, 1e-8);
      EXPECT_NEAR(p[1][2], 0.25 - 0.25 * decay, 1e-8);
      // A derivative by v carries the rate once for each order, here 2 and 4; one by v r carries
      // none.
      const KesFlt factor = usesEigens ? kRate : 1.0;
      EXPECT_NEAR(first[1][1], -factor * decay, 1e-7);
      EXPECT_NEAR(second[1][1], factor * factor * 4.0 / 3.0 * decay, 1e-7);
    }
  }
}

TEST(MatrixExponentialTest, ChoosesTheOrderByTheTolerance) {
  // The bound of order 0 is exactly 8, and a bound equal to the tolerance is good enough.
  EXPECT_EQ(SetQvalue(8.0), 0);
  EXPECT_EQ(SetQvalue(0.2), 1);
  EXPECT_EQ(SetQvalue(1e-7), 4);
  EXPECT_EQ(SetQvalue(1e-9), 5);
  EXPECT_EQ(LogBase2Plus1(0.5), 0);
  EXPECT_EQ(LogBase2Plus1(1.0), 1);
  EXPECT_EQ(LogBase2Plus1(4.0), 3);
}

}  // namespace
}  // namespace kestrel

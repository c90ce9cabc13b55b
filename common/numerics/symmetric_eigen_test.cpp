/*
 * Checks SymmetricEigen by putting the matrix together again from its eigenvalues and
 * eigenvectors, for several sizes. The same loop shows that the vectors are orthonormal and follow
 * the rule for their sign. A second test feeds in values that aren't finite.
 */
#include "common/numerics/symmetric_eigen.hpp"

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>
#include <vector>

#include <gtest/gtest.h>

namespace common {
namespace {

class SymmetricEigenTest : public testing::TestWithParam<int> {};

TEST_P(SymmetricEigenTest, GivesTheMatrixBack) {
  const int n = GetParam();
  // The size as seed gives the same matrix in each run.
  std::mt19937 random(n);
  std::vector<double> matrix(n * n);
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j <= i; ++j) {
      matrix[i * n + j] = matrix[j * n + i] = std::ldexp(random(), -32) - 0.5;
    }
  }
  std::vector<double> scratch = matrix;
  std::vector<double> values(n);
  std::vector<double> vectors(n * n);
  ASSERT_TRUE(SymmetricEigen(scratch, n, values, vectors));
  for (int i = 0; i < n; ++i) {
    double sumOfVector = 0.0;
    for (int j = 0; j < n; ++j) {
      double entry = 0.0;
      double unit = 0.0;
      for (int k = 0; k < n; ++k) {
        // `entry` multiplies rows i and j with the eigenvalues between them, while `unit`
        // multiplies columns i and j.
        entry += vectors[i * n + k] * values[k] * vectors[j * n + k];
        unit += vectors[k * n + i] * vectors[k * n + j];
      }
      EXPECT_NEAR(entry, matrix[i * n + j], 1e-13);
      EXPECT_NEAR(unit, i == j ? 1.0 : 0.0, 1e-13);
      sumOfVector += vectors[j * n + i];
    }
    EXPECT_GT(sumOfVector, 0.0);
  }
  // Read from the back, the values have to rise.
  EXPECT_TRUE(std::is_sorted(values.rbegin(), values.rend()));
}
// Sizes 1 and 2 skip the reflections, and 1 skips the QL steps too.
INSTANTIATE_TEST_SUITE_P(Sizes, SymmetricEigenTest, testing::Values(1, 2, 4, 20, 61));

TEST(SymmetricEigenFailureTest, RefusesWhatIsNotFinite) {
  for (const double value :
       {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()}) {
    // Size 1 depends on the check at the very end, while size 4 takes the bad values through
    // reflections and steps.
    for (const int n : {1, 4}) {
      std::vector<double> matrix(n * n, value);
      std::vector<double> values(n);
      std::vector<double> vectors(n * n);
      EXPECT_FALSE(SymmetricEigen(matrix, n, values, vectors));
    }
  }
}

}  // namespace
}  // namespace common

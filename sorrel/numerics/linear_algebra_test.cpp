/*
 * Checks Matinv and SymmetricEigen by what their results must fulfil: a matrix times its inverse
 * is the identity, and eigenvalues and eigenvectors rebuild the matrix. The fixture fills a matrix
 * for each size, and its tests hand over a copy, so that the matrix is still there to compare
 * with. A singular matrix checks how Matinv fails.
 */
#include "sorrel/numerics/linear_algebra.hpp"

#include <algorithm>
#include <vector>

#include <gtest/gtest.h>

#include "sorrel/base/random.hpp"
#include "sorrel/numerics/symmetric_eigen.hpp"

namespace sorrel {
namespace {

std::vector<double> Product(const std::vector<double>& a, const std::vector<double>& b, int n) {
  std::vector<double> product(n * n);
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      for (int k = 0; k < n; ++k) product[i * n + j] += a[i * n + k] * b[k * n + j];
    }
  }
  return product;
}

class MatrixTest : public testing::TestWithParam<int> {
 protected:
  void SetUp() override {
    SeedRandom(n);
    for (double& entry : matrix) entry = Uni() - 0.5;
  }
  // Must stay above matrix, whose initialiser uses it: members are initialised in the order of
  // declaration.
  const int n = GetParam();
  std::vector<double> matrix = std::vector<double>(n * n);
};

TEST_P(MatrixTest, TimesItsInverseIsTheIdentity) {
  std::vector<double> inverse = matrix;
  ASSERT_TRUE(Matinv(inverse, n));
  const std::vector<double> product = Product(matrix, inverse, n);
  // With n = 4 the places 0, 5, 10 and 15 are the diagonal.
  for (int i = 0; i < n * n; ++i) EXPECT_NEAR(product[i], i % (n + 1) == 0 ? 1.0 : 0.0, 1e-10);
}

TEST_P(MatrixTest, HasItsOwnDecompositionWhenSymmetric) {
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < i; ++j) matrix[i * n + j] = matrix[j * n + i];
  }
  std::vector<double> scratch = matrix;
  std::vector<double> values(n);
  std::vector<double> vectors(n * n);
  SymmetricEigen(scratch, n, values, vectors);
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      double entry = 0.0;
      double unit = 0.0;
      for (int k = 0; k < n; ++k) {
        // entry rebuilds the matrix from vectors, values and transposed vectors; unit is the
        // product of two columns, which is 1 only for a column with itself.
        entry += vectors[i * n + k] * values[k] * vectors[j * n + k];
        unit += vectors[k * n + i] * vectors[k * n + j];
      }
      EXPECT_NEAR(entry, matrix[i * n + j], 1e-13);
      EXPECT_NEAR(unit, i == j ? 1.0 : 0.0, 1e-13);
    }
  }
  EXPECT_TRUE(std::is_sorted(values.rbegin(), values.rend()));
}
INSTANTIATE_TEST_SUITE_P(Sizes, MatrixTest, testing::Values(1, 2, 4, 20));

TEST(MatinvTest, RefusesASingularMatrix) {
  // The second row is twice the first.
  std::vector<double> matrix{1, 2, 3, 2, 4, 6, 1, 0, 1};
  testing::internal::CaptureStdout();
  EXPECT_FALSE(Matinv(matrix, 3));
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "\n. Determinant becomes zero at   3!\t\n"
            "\n. Cannot invert the matrix of eigen vectors.\n");
}

}  // namespace
}  // namespace sorrel

/*
 * Multiplies random matrices of several sizes by their inverses, and checks the result and the
 * printed message for a singular one.
 */
#include "sorrel/toolbox/numerics/linear_algebra.hpp"

#include <vector>

#include <gtest/gtest.h>

#include "sorrel/base/random.hpp"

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

// The size is the test parameter and also the seed, so each size gets the same entries in every
// run. `n` has to be declared before `matrix`, whose initializer uses it.
class MatrixTest : public testing::TestWithParam<int> {
 protected:
  void SetUp() override {
    SeedRandom(n);
    for (double& entry : matrix) entry = Uni() - 0.5;
  }
  const int n = GetParam();
  std::vector<double> matrix = std::vector<double>(n * n);
};

TEST_P(MatrixTest, TimesItsInverseIsTheIdentity) {
  std::vector<double> inverse = matrix;
  ASSERT_TRUE(Matinv(inverse, n));
  const std::vector<double> product = Product(matrix, inverse, n);
  // Multiples of n + 1 are the diagonal: 0, 5, 10 and 15 for n = 4.
  for (int i = 0; i < n * n; ++i) EXPECT_NEAR(product[i], i % (n + 1) == 0 ? 1.0 : 0.0, 1e-10);
}

INSTANTIATE_TEST_SUITE_P(Sizes, MatrixTest, testing::Values(1, 2, 4, 20));

TEST(MatinvTest, RefusesASingularMatrix) {
  // The second row is twice the first. Clearing column 1 turns one of the two into zeros, the row
  // (1, 0, 1) supplies the second pivot, and nothing is left for the third, hence the 3 in the
  // message.
  std::vector<double> matrix{1, 2, 3, 2, 4, 6, 1, 0, 1};
  testing::internal::CaptureStdout();
  EXPECT_FALSE(Matinv(matrix, 3));
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "\n. Determinant becomes zero at   3!\t\n"
            "\n. Cannot invert the matrix of eigen vectors.\n");
}

}  // namespace
}  // namespace sorrel

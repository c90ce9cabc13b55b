/*
 * Checks GeneralEigen by the definition of an eigenvector, so no expected values have to be
 * written down. Each matrix goes through the same test, which looks at the order of the
 * eigenvalues, their sum, and the residual of every vector. Some matrices are chosen for a special
 * structure, the others are random but the same in each run. A separate test covers input that is
 * refused.
 */
#include "common/numerics/general_eigen.hpp"

#include <algorithm>
#include <cmath>
#include <complex>
#include <limits>
#include <random>
#include <string>
#include <vector>

#include <gtest/gtest.h>

namespace common {
namespace {

// `name` becomes the end of the test's name, so it may hold only letters and digits. `isReal` asks
// for imaginary parts of exactly 0, not just small ones.
struct GeneralEigenCase {
  std::string name;
  std::vector<double> matrix;
  bool isReal;
};

std::vector<double> RandomMatrix(int n, bool symmetric) {
  // The size is the seed, so a failure can be repeated. In the symmetric case only entries from
  // the diagonal on are drawn, and the others are copied from rows filled before.
  std::mt19937 random(n);
  std::vector<double> matrix(n * n);
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      // Rows of very different sizes have to be balanced.
      matrix[i * n + j] = symmetric && j < i ? matrix[j * n + i]
                                             : (std::ldexp(random(), -32) - 0.5) * std::exp2(i % 7);
    }
  }
  return matrix;
}

class GeneralEigenTest : public testing::TestWithParam<GeneralEigenCase> {};

TEST_P(GeneralEigenTest, SolvesTheEigenvalueProblem) {
  const std::vector<double>& matrix = GetParam().matrix;
  const int n = static_cast<int>(std::sqrt(matrix.size()));
  // The call destroys its input, and the original is needed for the checks.
  std::vector<double> scratch = matrix;
  std::vector<std::complex<double>> values(n);
  std::vector<std::complex<double>> vectors(n * n);
  ASSERT_TRUE(GeneralEigen(scratch, n, values, vectors));
  EXPECT_EQ(std::ranges::all_of(values, [](auto value) { return value.imag() == 0.0; }),
            GetParam().isReal);
  EXPECT_TRUE(std::ranges::is_sorted(
      values, [](auto value, auto next) { return value.real() > next.real(); }));
  // The eigenvalues add up to the sum of the diagonal, so a value that is missing or found twice
  // shows here even if each vector fits.
  std::complex<double> sum = 0.0;  // of the eigenvalues, without the diagonal
  for (int k = 0; k < n; ++k) {
    sum += values[k] - matrix[k * n + k];
    double length = 0.0;
    for (int i = 0; i < n; ++i) length = std::max(length, std::abs(vectors[i * n + k]));
    // A vector of zeros would fulfil the equation below with any eigenvalue.
    ASSERT_GT(length, 0.0);
    for (int i = 0; i < n; ++i) {
      std::complex<double> left = 0.0;
      for (int j = 0; j < n; ++j) left += matrix[i * n + j] * vectors[j * n + k];
      EXPECT_NEAR(std::abs(left - values[k] * vectors[i * n + k]) / length, 0.0, 1e-11);
    }
  }
  EXPECT_NEAR(std::abs(sum), 0.0, 1e-11);
}
// Triangular and Defective need no iteration, and Defective has one direction for its threefold 2.
// JukesCantor has 0 once and -4 three times. Rotation gives i and -i, Permutation the four fourth
// roots of 1, so real values and a pair meet in one matrix.
INSTANTIATE_TEST_SUITE_P(
    Matrices, GeneralEigenTest,
    testing::Values(
        GeneralEigenCase{"OneNumber", {3.0}, true},
        GeneralEigenCase{"Zero", std::vector<double>(9), true},
        GeneralEigenCase{"Triangular", {1, 2, 3, 0, 4, 5, 0, 0, 6}, true},
        GeneralEigenCase{"Defective", {2, 1, 0, 0, 2, 1, 0, 0, 2}, true},
        GeneralEigenCase{"JukesCantor", {-3, 1, 1, 1, 1, -3, 1, 1, 1, 1, -3, 1, 1, 1, 1, -3}, true},
        GeneralEigenCase{
            "ZeroTwice", {0, -1, 2, -1, -1, 0, 1, 1, -1, -1, 1, 0, 1, 0, 1, -1}, false},
        GeneralEigenCase{"Rotation", {0, -1, 1, 0}, false},
        GeneralEigenCase{"Permutation", {0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 1, 0, 0, 0}, false},
        GeneralEigenCase{"Symmetric", RandomMatrix(12, true), true},
        GeneralEigenCase{"General", RandomMatrix(20, false), false},
        GeneralEigenCase{"Large", RandomMatrix(61, false), false}),
    [](const auto& test) { return test.param.name; });

// Row 0 has an infinite sum, with which balancing would not end; the call has to refuse before
// that.
TEST(GeneralEigenFailureTest, RefusesWhatIsNotFinite) {
  std::vector<double> matrix{1.0, std::numeric_limits<double>::infinity(), 1.0, 2.0};
  std::vector<std::complex<double>> values(2);
  std::vector<std::complex<double>> vectors(4);
  EXPECT_FALSE(GeneralEigen(matrix, 2, values, vectors));
}

}  // namespace
}  // namespace common

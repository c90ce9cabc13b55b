#include "sorrel/toolbox/numerics/eigen.hpp"

#include <algorithm>
#include <cmath>
#include <complex>
#include <limits>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "sorrel/base/random.hpp"

namespace sorrel {
namespace {

struct Decomposition {
  explicit Decomposition(const std::vector<double>& matrix)
      : n(static_cast<int>(std::sqrt(matrix.size()))) {
    std::vector<double> scratch = matrix;
    result = Eigen(scratch, n, re, im, vectorsRe, vectorsIm);
  }
  std::complex<double> Value(int k) const { return {re[k], im[k]}; }
  std::complex<double> Vector(int i, int k) const {
    return {vectorsRe[i * n + k], vectorsIm[i * n + k]};
  }

  int n;
  Eigen_Result result;
  std::vector<double> re = std::vector<double>(n), im = re;
  std::vector<double> vectorsRe = std::vector<double>(n * n), vectorsIm = vectorsRe;
};

struct EigenCase {
  std::string name;
  std::vector<double> matrix;
  Eigen_Result result;
};

std::vector<double> RandomMatrix(int n, bool symmetric) {
  SeedRandom(n);
  std::vector<double> matrix(n * n);
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      // Rows of very different sizes have to be balanced.
      matrix[i * n + j] = symmetric && j < i ? matrix[j * n + i] : (Uni() - 0.5) * std::exp2(i % 7);
    }
  }
  return matrix;
}

class EigenTest : public testing::TestWithParam<EigenCase> {};

TEST_P(EigenTest, SolvesTheEigenvalueProblem) {
  const std::vector<double>& matrix = GetParam().matrix;
  const Decomposition found(matrix);
  EXPECT_EQ(found.result, GetParam().result);
  EXPECT_TRUE(std::is_sorted(found.re.rbegin(), found.re.rend()));
  double trace = 0.0;
  std::complex<double> sum = 0.0;
  for (int k = 0; k < found.n; ++k) {
    trace += matrix[k * found.n + k];
    sum += found.Value(k);
    double length = 0.0;
    for (int i = 0; i < found.n; ++i) length = std::max(length, std::abs(found.Vector(i, k)));
    ASSERT_GT(length, 0.0);
    for (int i = 0; i < found.n; ++i) {
      std::complex<double> left = 0.0;
      for (int j = 0; j < found.n; ++j) left += matrix[i * found.n + j] * found.Vector(j, k);
      EXPECT_NEAR(std::abs(left - found.Value(k) * found.Vector(i, k)) / length, 0.0, 1e-9);
    }
  }
  EXPECT_NEAR(std::abs(sum - trace), 0.0, 1e-9);
}
INSTANTIATE_TEST_SUITE_P(
    Matrices, EigenTest,
    testing::Values(
        EigenCase{"OneNumber", {3.0}, kEigenReal},
        EigenCase{"Zero", std::vector<double>(9), kEigenReal},
        EigenCase{"Triangular", {1, 2, 3, 0, 4, 5, 0, 0, 6}, kEigenReal},
        EigenCase{"Defective", {2, 1, 0, 0, 2, 1, 0, 0, 2}, kEigenReal},
        EigenCase{"JukesCantor", {-3, 1, 1, 1, 1, -3, 1, 1, 1, 1, -3, 1, 1, 1, 1, -3}, kEigenReal},
        EigenCase{"Rotation", {0, -1, 1, 0}, kEigenComplex},
        EigenCase{"Permutation", {0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 1, 0, 0, 0}, kEigenComplex},
        EigenCase{"Symmetric", RandomMatrix(12, true), kEigenReal},
        EigenCase{"General", RandomMatrix(20, false), kEigenComplex},
        EigenCase{"Large", RandomMatrix(61, false), kEigenComplex}),
    [](const auto& test) { return test.param.name; });

TEST(EigenFailureTest, GivesUpOnAMatrixThatIsNotFinite) {
  const double infinite = std::numeric_limits<double>::infinity();
  EXPECT_EQ(Decomposition({1.0, infinite, 1.0, 2.0}).result, kEigenNoConvergence);
}

}  // namespace
}  // namespace sorrel

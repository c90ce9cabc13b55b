/*
 * Checks the matrix functions on small matrices worked out by hand and on random ones, where a
 * matrix times its inverse must give the identity. Inversion leaves factors in its input, so the
 * random tests invert a copy and multiply with the original. Further tests fix the choice of
 * pivots, the sign of the swaps and the refusal of a row of zeros.
 */
#include "kestrel/numerics/matrices.hpp"

#include <initializer_list>
#include <vector>

#include <gmock/gmock.h>

#include "kestrel/numerics/random_variables.hpp"

namespace kestrel {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::Pointwise;

// Elements come row after row, and there must be no more than n * n of them.
DoubleMatrix MatrixOf(int n, std::initializer_list<KesFlt> elements) {
  DoubleMatrix matrix(n);
  std::ranges::copy(elements, matrix.Elements().begin());
  return matrix;
}

// The seed is passed by reference, so successive calls can continue one random sequence.
DoubleMatrix RandomMatrix(int n, Seed& seed) {
  DoubleMatrix matrix(n);
  for (KesFlt& element : matrix.Elements()) element = RandomNumber(seed) - 0.5;
  return matrix;
}

DoubleMatrix Identity(int n) {
  DoubleMatrix identity(n);
  SetToIdentity(identity);
  return identity;
}

TEST(MatricesTest, SumsAndProducts) {
  DoubleMatrix a = MatrixOf(2, {1, 2, 3, 4});
  const DoubleMatrix b = MatrixOf(2, {0, 1, -1, 2});
  DoubleMatrix result(2);
  AddTwoMatrices(a, b, result);
  EXPECT_THAT(result.Elements(), ElementsAre(1, 3, 2, 6));
  MultiplyMatrixByScalar(a, 3.0, result);
  EXPECT_THAT(result.Elements(), ElementsAre(3, 6, 9, 12));
  // The result is also a factor here, which would go wrong if elements were overwritten while
  // still needed.
  MultiplyMatrices(a, b, a);
  EXPECT_THAT(a.Elements(), ElementsAre(-2, 5, -4, 11));
}

TEST(MatricesTest, InverseTimesMatrixIsTheIdentity) {
  Seed seed = 3;
  for (const int n : {1, 2, 3, 20, 61}) {
    const DoubleMatrix a = RandomMatrix(n, seed);
    DoubleMatrix destroyed = a;
    DoubleMatrix inverse(n);
    ASSERT_EQ(InvertMatrix(destroyed, inverse), NO_ERROR);
    MultiplyMatrices(a, inverse, inverse);
    EXPECT_THAT(inverse.Elements(), Pointwise(DoubleNear(1e-11), Identity(n).Elements()));
  }
}

TEST(MatricesTest, FactorisationTellsTheSignOfTheSwaps) {
  std::vector<int> pivots(2);
  KesFlt sign = 0.0;
  DoubleMatrix a = MatrixOf(2, {1, 1, 1, -1});  // of equally good pivots the last is taken
  ASSERT_EQ(LUDecompose(a, pivots, &sign), NO_ERROR);
  EXPECT_EQ(sign, -1.0);
  // Step 0 swaps the rows; the last step has row 1 as its one candidate.
  EXPECT_THAT(pivots, ElementsAre(1, 1));
  a = Identity(2);
  ASSERT_EQ(LUDecompose(a, pivots, &sign), NO_ERROR);
  EXPECT_EQ(sign, 1.0);
  EXPECT_THAT(pivots, ElementsAre(0, 1));
}

TEST(MatricesTest, RowOfZerosCannotBeFactorised) {
  DoubleMatrix a = MatrixOf(2, {1, 2, 0, 0});
  DoubleMatrix inverse(2);
  testing::internal::CaptureStdout();
  EXPECT_EQ(InvertMatrix(a, inverse), ERROR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "   Error: Problem in LUDecompose\n");
  // A new matrix holds zeros, so the first row already fails.
  ComplexMatrix complex(2);
  ComplexMatrix complexInverse(2);
  EXPECT_EQ(ComplexInvertMatrix(complex, complexInverse), ERROR);
}

TEST(ComplexMatricesTest, InverseTimesMatrixIsTheIdentity) {
  constexpr int kSize = 12;
  Seed seed = 9;
  ComplexMatrix a(kSize);
  for (ComplexNumber& element : a.Elements()) {
    // Braces fix the order of the two draws, real part first.
    element = {RandomNumber(seed) - 0.5, RandomNumber(seed) - 0.5};
  }
  ComplexMatrix destroyed = a;
  ComplexMatrix inverse(kSize);
  ASSERT_EQ(ComplexInvertMatrix(destroyed, inverse), NO_ERROR);
  for (int i = 0; i < kSize; ++i) {
    for (int j = 0; j < kSize; ++j) {
      ComplexNumber sum;
      for (int k = 0; k < kSize; ++k) {
        sum = ComplexAddition(sum, ComplexMultiplication(a[i][k], inverse[k][j]));
      }
      EXPECT_NEAR(sum.re, i == j ? 1.0 : 0.0, 1e-13);
      EXPECT_NEAR(sum.im, 0.0, 1e-13);
    }
  }
}

}  // namespace
}  // namespace kestrel

#include "kestrel/numerics/matrices.hpp"

#include <complex>
#include <initializer_list>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "kestrel/numerics/random_variables.hpp"

namespace kestrel {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::Pointwise;

DoubleMatrix MatrixOf(int n, std::initializer_list<KesFlt> elements) {
  DoubleMatrix matrix(n);
  std::ranges::copy(elements, matrix.Elements().begin());
  return matrix;
}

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
  MultiplyMatrices(a, b, a);
  EXPECT_THAT(a.Elements(), ElementsAre(-2, 5, -4, 11));
}

TEST(MatricesTest, PowerIsTheRepeatedProduct) {
  const DoubleMatrix a = MatrixOf(2, {1, 1, 1, 0});  // its powers hold the Fibonacci numbers
  DoubleMatrix result(2);
  const std::vector<int> fibonacci = {0, 1, 1, 2, 3, 5, 8, 13, 21, 34, 55, 89};
  for (int power = 1; power <= 10; ++power) {
    ASSERT_EQ(MultiplyMatrixNTimes(a, power, result), NO_ERROR);
    EXPECT_THAT(result.Elements(), ElementsAre(fibonacci[power + 1], fibonacci[power],
                                               fibonacci[power], fibonacci[power - 1]));
  }
  ASSERT_EQ(MultiplyMatrixNTimes(a, 0, result), NO_ERROR);
  EXPECT_THAT(result.Elements(), ElementsAre(1, 0, 0, 1));
  EXPECT_EQ(MultiplyMatrixNTimes(a, -1, result), ERROR);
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
  ComplexMatrix complex(2);
  ComplexMatrix complexInverse(2);
  EXPECT_EQ(ComplexInvertMatrix(complex, complexInverse), ERROR);
}

TEST(MatricesTest, GaussianEliminationSolvesForEachColumn) {
  DoubleMatrix a = MatrixOf(3, {4, 1, 0, 1, 3, -1, 2, 0, 5});
  const DoubleMatrix x = MatrixOf(3, {1, 0, 2, -1, 3, 1, 0, 1, 4});
  DoubleMatrix b(3);
  MultiplyMatrices(a, x, b);
  DoubleMatrix solution(3);
  GaussianElimination(a, b, solution);
  EXPECT_THAT(solution.Elements(), Pointwise(DoubleNear(1e-14), x.Elements()));
}

TEST(ComplexMatricesTest, InverseTimesMatrixIsTheIdentity) {
  constexpr int kSize = 12;
  Seed seed = 9;
  ComplexMatrix a(kSize);
  for (ComplexNumber& element : a.Elements()) {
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

// Every quadrant and both axes.
TEST(ComplexNumberTest, FunctionsAgreeWithTheStandardLibrary) {
  const auto expectNear = [](ComplexNumber result, std::complex<KesFlt> expected) {
    EXPECT_NEAR(result.re, expected.real(), 1e-14);
    EXPECT_NEAR(result.im, expected.imag(), 1e-14);
  };
  for (const std::complex<KesFlt> a :
       {std::complex<KesFlt>{3, 4}, {-4, 0}, {-1, 2}, {-2, -0.5}, {0.1, -3}, {0, 1}, {0, -1}}) {
    const ComplexNumber number = Complex(a.real(), a.imag());
    expectNear(ComplexSquareRoot(number), std::sqrt(a));
    expectNear(ComplexLog(number), std::log(a));
    expectNear(ComplexExponentiation(number), std::exp(a));
    EXPECT_NEAR(ComplexAbsoluteValue(number), std::abs(a), 1e-15);
    for (const std::complex<KesFlt> b : {std::complex<KesFlt>{0, 1}, {1, 0}, {-2, 3}, {5, -1}}) {
      expectNear(ComplexDivision(number, Complex(b.real(), b.imag())), a / b);
      ComplexNumber quotient;
      ComplexDivision2(a.real(), a.imag(), b.real(), b.imag(), quotient.re, quotient.im);
      expectNear(quotient, a / b);
    }
  }
  expectNear(ComplexSquareRoot(Complex(0, 0)), 0);
}

std::string PrintedComplex(int n) {
  ComplexMatrix matrix(n);
  for (int i = 0; i < n; ++i) matrix[i][i] = Complex(1, -0.5);
  testing::internal::CaptureStdout();
  PrintSquareComplexMatrix(matrix);
  return testing::internal::GetCapturedStdout();
}

TEST(MatricesTest, Printing) {
  EXPECT_EQ(PrintedComplex(1), "{{1.000000 + -0.500000i}}\n");
  EXPECT_EQ(PrintedComplex(2),
            "{{1.000000 + -0.500000i, 0.000000 + 0.000000i},\n"
            "{0.000000 + 0.000000i, 1.000000 + -0.500000i}}\n");
  EXPECT_THAT(PrintedComplex(3),
              testing::StartsWith("{{1.000000 + -0.500000i, 0.000000 + 0.000000i, \n"
                                  "    0.000000 + 0.000000i},\n"));
  testing::internal::CaptureStdout();
  PrintSquareDoubleMatrix(MatrixOf(2, {1, 0.5, 0, -2}));
  PrintComplexVector(std::vector<ComplexNumber>{{1, 0}, {0, 2}});
  EXPECT_EQ(
      testing::internal::GetCapturedStdout(),
      "1.000000 0.500000 \n0.000000 -2.000000 \n{1.000000 + 0.000000i, 0.000000 + 2.000000i}\n");
}

}  // namespace
}  // namespace kestrel

/*
 * Holds the complex arithmetic against std::complex, and checks the matrix inversion by
 * multiplying back: the matrix times its inverse must be the identity, and the matrix times the
 * solution must be the right side. A singular matrix must be reported with its message.
 */
#include "sorrel/toolbox/numerics/complex_matrices.hpp"

#include <complex>
#include <vector>

#include <gtest/gtest.h>

namespace sorrel {
namespace {

void ExpectNear(Complex_Value found, std::complex<double> expected) {
  EXPECT_NEAR(found.re, expected.real(), 1e-14);
  EXPECT_NEAR(found.im, expected.imag(), 1e-14);
}

TEST(ComplexValueTest, HasTheUsualArithmetic) {
  const std::complex<double> x{3.0, -2.0};
  // The divisors have the larger part once in the imaginary and once in the real part, and once
  // both are equal, so both branches of cdiv run.
  for (const std::complex<double> y : {std::complex{1.0, 4.0}, {-5.0, 2.0}, {2.0, 2.0}}) {
    const Complex_Value a{x.real(), x.imag()};
    const Complex_Value b{y.real(), y.imag()};
    ExpectNear(cplus(a, b), x + y);
    ExpectNear(cminus(a, b), x - y);
    ExpectNear(cby(a, _conj(b)), x * std::conj(y));
    ExpectNear(cdiv(a, b), x / y);
  }
}

TEST(CmatinvTest, InvertsTheMatrixAndSolvesForItsOtherColumns) {
  // The last column is the right side of a system of equations.
  std::vector<Complex_Value> x{{0, 1}, {2, 0}, {1, 1}, {3, 0}, {1, -1}, {0, 2}};
  // Taken out before the inversion overwrites x; in rows of three, indices 2 and 5 are the extra
  // column.
  const std::vector<Complex_Value> matrix{x[0], x[1], x[3], x[4]};
  const std::vector<Complex_Value> right{x[2], x[5]};
  // The second row has the larger first entry, 3 against i, so the rows are exchanged and the
  // inverse needs its columns put back.
  ASSERT_TRUE(cmatinv(x, 2, 3));

  std::vector<Complex_Value> product(4);
  cmatby(matrix, std::vector<Complex_Value>{x[0], x[1], x[3], x[4]}, product, 2, 2, 2);
  // Indices 0 and 3 are the diagonal.
  for (int i = 0; i < 4; ++i) ExpectNear(product[i], i % 3 == 0 ? 1.0 : 0.0);
  std::vector<Complex_Value> back(2);
  cmatby(matrix, std::vector<Complex_Value>{x[2], x[5]}, back, 2, 2, 1);
  for (int i = 0; i < 2; ++i) ExpectNear(back[i], {right[i].re, right[i].im});
}

TEST(CmatinvTest, ReportsASingularMatrix) {
  // The second column is twice the first, so nothing is left for the second pivot; the message
  // counts from 1.
  std::vector<Complex_Value> x{{1, 1}, {2, 2}, {0, 1}, {0, 2}};
  testing::internal::CaptureStdout();
  EXPECT_FALSE(cmatinv(x, 2, 2));
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "\nDet goes to zero at        2!\t\n");
}

}  // namespace
}  // namespace sorrel

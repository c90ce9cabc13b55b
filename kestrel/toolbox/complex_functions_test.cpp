/*
 * Compares the complex functions with std::complex over a grid of numbers and divisors, and both
 * division functions with the same quotient.
 */
#include "kestrel/toolbox/complex_functions.hpp"

#include <complex>

#include <gtest/gtest.h>

namespace kestrel {
namespace {

// Every quadrant and both axes.
TEST(ComplexNumberTest, FunctionsAgreeWithTheStandardLibrary) {
  const auto expectNear = [](ComplexNumber result, std::complex<KesFlt> expected) {
    EXPECT_NEAR(result.re, expected.real(), 1e-14);
    EXPECT_NEAR(result.im, expected.imag(), 1e-14);
  };
  // The number -4 lies on the branch cut of the root and the logarithm, so it pins the choice of
  // sign there: 2i and an angle of plus pi.
  for (const std::complex<KesFlt> a :
       {std::complex<KesFlt>{3, 4}, {-4, 0}, {-1, 2}, {-2, -0.5}, {0.1, -3}, {0, 1}, {0, -1}}) {
    const ComplexNumber number = Complex(a.real(), a.imag());
    expectNear(ComplexSquareRoot(number), std::sqrt(a));
    expectNear(ComplexLog(number), std::log(a));
    expectNear(ComplexExponentiation(number), std::exp(a));
    EXPECT_NEAR(ComplexAbsoluteValue(number), std::abs(a), 1e-15);
    // The divisors cover a zero real part, a zero imaginary part and mixed signs.
    for (const std::complex<KesFlt> b : {std::complex<KesFlt>{0, 1}, {1, 0}, {-2, 3}, {5, -1}}) {
      expectNear(ComplexDivision(number, Complex(b.real(), b.imag())), a / b);
      ComplexNumber quotient;
      ComplexDivision2(a.real(), a.imag(), b.real(), b.imag(), quotient.re, quotient.im);
      expectNear(quotient, a / b);
    }
  }
  // Zero is tested apart from the list because its logarithm is infinite. It takes the early
  // return of the root.
  expectNear(ComplexSquareRoot(Complex(0, 0)), 0);
}

}  // namespace
}  // namespace kestrel

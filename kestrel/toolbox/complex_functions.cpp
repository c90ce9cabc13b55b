/*
 * Complex arithmetic on pairs of reals, through moduli, angles and scaled quotients.
 */
#include "kestrel/toolbox/complex_functions.hpp"

#include <cmath>

namespace kestrel {

void ComplexDivision2(KesFlt ar, KesFlt ai, KesFlt br, KesFlt bi, KesFlt& re, KesFlt& im) {
  // Scaling both numbers leaves the quotient unchanged but keeps the squares in range: for a
  // divisor of 1e200 + 1e200i the bare squares would overflow a double, while the scaled parts are
  // 0.5 each. The divisor must not be zero.
  const KesFlt scale = 1.0 / (std::abs(br) + std::abs(bi));
  const KesFlt ars = ar * scale;
  const KesFlt ais = ai * scale;
  const KesFlt brs = br * scale;
  const KesFlt bis = bi * scale;
  const KesFlt denominator = brs * brs + bis * bis;
  re = (ars * brs + ais * bis) / denominator;
  im = (ais * brs - ars * bis) / denominator;
}

ComplexNumber ComplexConjugate(ComplexNumber a) { return {a.re, -a.im}; }

ComplexNumber ProductOfRealAndComplex(KesFlt r, ComplexNumber a) { return {r * a.re, r * a.im}; }

ComplexNumber ComplexSquareRoot(ComplexNumber a) {
  const KesFlt modulus = ComplexAbsoluteValue(a);
  if (modulus == 0.0) return {};
  // The magnitude avoids cancellation between a.re and the modulus. For 3 + 4i, w is sqrt(0.5 * (3
  // + 5)) = 2 and the root 2 + 1i.
  const KesFlt w = std::sqrt(0.5 * (std::abs(a.re) + modulus));
  if (a.re >= 0.0) return {w, a.im / (2.0 * w)};
  // Here w is the size of the imaginary part. Giving it the sign of a.im keeps the real part from
  // being negative: -4 + 0i yields 0 + 2i.
  const KesFlt im = a.im < 0.0 ? -w : w;
  return {a.im / (2.0 * im), im};
}

ComplexNumber ComplexLog(ComplexNumber a) {
  return {std::log(ComplexAbsoluteValue(a)), std::atan2(a.im, a.re)};
}

ComplexNumber ComplexExponentiation(ComplexNumber a) {
  const KesFlt modulus = std::exp(a.re);
  return {modulus * std::cos(a.im), modulus * std::sin(a.im)};
}

}  // namespace kestrel

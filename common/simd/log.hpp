#pragma once

#include <cstdint>

#include "common/simd/pack.hpp"

namespace common::simd {

// Natural logarithms of positive normal numbers, to the last digit or the one before it. Infinity
// and NaN give NaN.
template <int Lanes>
SIMD_INLINE Pack<double, Lanes> Log(const Pack<double, Lanes>& x) {
  using P = Pack<double, Lanes>;
  using Register = typename P::Register;
  using Bits [[gnu::vector_size(sizeof(double) * Lanes)]] = std::uint64_t;
  constexpr std::uint64_t kHalfRoot = 0x3fe6a09e00000000;  // the square root of 1/2
  constexpr std::uint64_t kOne = 0x3ff0000000000000;
  constexpr std::uint64_t kTwoTo52 = 0x4330000000000000;

  // x = 2^exponent * mantissa, with the mantissa between the roots of 1/2 and 2.
  const Bits bits = BitCast<Bits>(x.AsRegister()) + (kOne - kHalfRoot);
  const Bits exponentBits = (bits >> 52) | kTwoTo52;
  const Bits mantissaBits = (bits & 0x000fffffffffffff) + kHalfRoot;
  const P exponent = P(BitCast<Register>(exponentBits)) - P(4503599627370496.0 + 1023.0);
  const P mantissa = P(BitCast<Register>(mantissaBits));

  // log(1 + f) = f - f^2/2 + s (f^2/2 + R(s^2)) with s = f / (2 + f).
  const P f = mantissa - P(1.0);
  const P s = f / (f + P(2.0));
  const P z = s * s;
  const P w = z * z;
  const P odd = z * (P(0.6666666666666735130) +
                     w * (P(0.2857142874366239149) +
                          w * (P(0.1818357216161805012) + w * P(0.1479819860511658591))));
  const P even = w * (P(0.3999999999940941908) +
                      w * (P(0.2222219843214978396) + w * P(0.1531383769920937332)));
  const P half = P(0.5) * f * f;
  const P low = exponent * P(1.90821492927058770002e-10);
  const P high = exponent * P(0.693147180369123816490);
  return (s * (half + odd + even) + low - half + f + high) + (x - x);
}

}  // namespace common::simd

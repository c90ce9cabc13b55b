#pragma once

#include <cstdint>

#include "common/simd/pack.hpp"

namespace common::simd {

// Exponentials of numbers up to 700, to the last digit or the one before it. Below -708 they stay
// at e^-708, which is as good as 0. NaN gives NaN.
template <int Lanes>
SIMD_INLINE Pack<double, Lanes> Exp(const Pack<double, Lanes>& x) {
  using P = Pack<double, Lanes>;
  using Bits [[gnu::vector_size(sizeof(double) * Lanes)]] = std::uint64_t;
  const P kept = Max(P(-708.0), x);

  // x = k ln 2 + r. Adding 1.5 * 2^52 leaves the whole number k in the lowest bits.
  const P shifted = kept * P(1.44269504088896338700) + P(6755399441055744.0);
  const P k = shifted - P(6755399441055744.0);
  const P high = kept - k * P(6.93147180369123816490e-01);
  const P low = k * P(1.90821492927058770002e-10);
  const P r = high - low;

  // e^r = 1 + r + r c / (2 - c) with c = r - r^2 Q(r^2).
  const P t = r * r;
  const P q = P(1.66666666666666019037e-01) +
              t * (P(-2.77777777770155933842e-03) +
                   t * (P(6.61375632143793436117e-05) +
                        t * (P(-1.65339022054652515390e-06) + t * P(4.13813679705723846039e-08))));
  const P c = r - t * q;
  const P mantissa = P(1.0) - (low - r * c / (P(2.0) - c) - high);

  const Bits exponent = BitCast<Bits>(shifted.AsRegister()) << 52;
  const Bits scaled = BitCast<Bits>(mantissa.AsRegister()) + exponent;
  return P(BitCast<typename P::Register>(scaled));
}

}  // namespace common::simd

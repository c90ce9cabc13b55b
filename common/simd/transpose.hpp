/*
 * Transposes a 4 by 4 matrix in registers with two rounds of shuffles: the first pairs up lanes of
 * neighbouring rows, the second joins halves of those pairs into columns.
 */
#pragma once

#include <array>
#include <concepts>

#include "common/simd/pack.hpp"

namespace common::simd {

// Turns four rows into four columns.
template <std::floating_point T>
SIMD_INLINE std::array<Pack<T, 4>, 4> Transpose(const std::array<Pack<T, 4>, 4>& rows) {
  using Register [[gnu::vector_size(sizeof(T) * 4)]] = T;
  const Register row0 = BitCast<Register>(rows[0]);
  const Register row1 = BitCast<Register>(rows[1]);
  const Register row2 = BitCast<Register>(rows[2]);
  const Register row3 = BitCast<Register>(rows[3]);
  // Indices 0 to 3 pick from the first register, 4 to 7 from the second: even01 is row0[0],
  // row1[0], row0[2], row1[2].
  const Register even01 = __builtin_shufflevector(row0, row1, 0, 4, 2, 6);
  const Register odd01 = __builtin_shufflevector(row0, row1, 1, 5, 3, 7);
  const Register even23 = __builtin_shufflevector(row2, row3, 0, 4, 2, 6);
  const Register odd23 = __builtin_shufflevector(row2, row3, 1, 5, 3, 7);
  // The first halves of even01 and even23 make column 0, their second halves column 2; the odd
  // ones give 1 and 3.
  return {BitCast<Pack<T, 4>>(__builtin_shufflevector(even01, even23, 0, 1, 4, 5)),
          BitCast<Pack<T, 4>>(__builtin_shufflevector(odd01, odd23, 0, 1, 4, 5)),
          BitCast<Pack<T, 4>>(__builtin_shufflevector(even01, even23, 2, 3, 6, 7)),
          BitCast<Pack<T, 4>>(__builtin_shufflevector(odd01, odd23, 2, 3, 6, 7))};
}

}  // namespace common::simd

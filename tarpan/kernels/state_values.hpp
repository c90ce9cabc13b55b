#pragma once

#include <array>

#include "common/simd/pack.hpp"
#include "tarpan/kernels/site_types.hpp"

namespace tarpan {

// A value for each state of a site, at one rate.
template <class Type>
struct StateValues {
  static constexpr int kLanes = Type::kPadded % 4 == 0 ? 4 : 2;
  static constexpr int kPacks = Type::kPadded / kLanes;
  using Pack = common::simd::Pack<double, kLanes>;
  std::array<Pack, kPacks> packs;

  SIMD_INLINE static StateValues Load(const double* from) {
    StateValues values;
    SIMD_UNROLL
    for (int i = 0; i < kPacks; ++i) values.packs[i] = Pack::Load(from + i * kLanes);
    return values;
  }
  SIMD_INLINE void Store(double* to) const {
    SIMD_UNROLL
    for (int i = 0; i < kPacks; ++i) packs[i].Store(to + i * kLanes);
  }
  SIMD_INLINE StateValues& operator+=(const StateValues& other) {
    SIMD_UNROLL
    for (int i = 0; i < kPacks; ++i) packs[i] += other.packs[i];
    return *this;
  }
  SIMD_INLINE StateValues& operator*=(const StateValues& other) {
    SIMD_UNROLL
    for (int i = 0; i < kPacks; ++i) packs[i] *= other.packs[i];
    return *this;
  }
  SIMD_INLINE StateValues& operator*=(const Pack& factor) {
    SIMD_UNROLL
    for (int i = 0; i < kPacks; ++i) packs[i] *= factor;
    return *this;
  }
};

// The sum of the columns `from`, `from` + `step` ... below `end`, each times that element of the
// vector.
template <class Type>
SIMD_INLINE StateValues<Type> AddColumns(const double* columns, const double* vector, int from,
                                         int step, int end) {
  using Values = StateValues<Type>;
  Values sum = Values::Load(columns + from * Type::kPadded);
  sum *= typename Values::Pack(vector[from]);
#pragma GCC unroll 4  // written out whole, the loop would run out of registers
  for (int k = from + step; k < end; k += step) {
    Values column = Values::Load(columns + k * Type::kPadded);
    column *= typename Values::Pack(vector[k]);
    sum += column;
  }
  return sum;
}

// A matrix, stored by columns, times a vector.
template <class Type, SumOrder Order>
SIMD_INLINE StateValues<Type> Multiply(const double* columns, const double* vector, int states) {
  if constexpr (Order == SumOrder::kForward) {
    return AddColumns<Type>(columns, vector, 0, 1, states);
  } else if constexpr (Order == SumOrder::kPairs) {
    StateValues<Type> sum = AddColumns<Type>(columns, vector, 0, 1, 2);
    return sum += AddColumns<Type>(columns, vector, 2, 1, states);
  } else {
    StateValues<Type> sum = AddColumns<Type>(columns, vector, 0, 2, states);
    return sum += AddColumns<Type>(columns, vector, 1, 2, states);
  }
}

}  // namespace tarpan

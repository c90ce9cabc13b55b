#pragma once

#include <cstdint>
#include <utility>

#include "common/simd/pack.hpp"

namespace common::simd {

// The elements of a table at the given places, one for each lane.
template <int Lanes>
SIMD_INLINE Pack<float, Lanes> Gather(const float* table, const std::int32_t* places) {
  using Register = typename Pack<float, Lanes>::Register;
  const auto pick = [=]<int... kLane>(std::integer_sequence<int, kLane...>)
      __attribute__((always_inline)) {
    return Register{table[places[kLane]]...};
  };
  return Pack<float, Lanes>(pick(std::make_integer_sequence<int, Lanes>()));
}

// The same, faster, for a table with one or two elements for each lane.
template <int Elements, int Lanes>
SIMD_INLINE Pack<float, Lanes> GatherSmall(const float* table, const std::int32_t* places) {
  static_assert(Elements == Lanes || Elements == 2 * Lanes);
#if __has_builtin(__builtin_shuffle)
  using Places [[gnu::vector_size(sizeof(float) * Lanes)]] = std::int32_t;
  Places lanes;
  std::memcpy(&lanes, places, sizeof lanes);
  const auto first = Pack<float, Lanes>::Load(table).AsRegister();
  if constexpr (Elements == Lanes) return Pack<float, Lanes>(__builtin_shuffle(first, lanes));
  const auto second = Pack<float, Lanes>::Load(table + Elements - Lanes).AsRegister();
  return Pack<float, Lanes>(__builtin_shuffle(first, second, lanes));
#else
  return Gather<Lanes>(table, places);
#endif
}

// Whether any lane of `a` is smaller than that of `b`.
template <int Lanes>
SIMD_INLINE bool AnyLess(const Pack<float, Lanes>& a, const Pack<float, Lanes>& b) {
  using Bits [[gnu::vector_size(sizeof(float) * Lanes)]] = std::uint64_t;
  const auto less = BitCast<Bits>(a.AsRegister() < b.AsRegister());
  std::uint64_t any = 0;
  for (int i = 0; i < Lanes / 2; ++i) any |= less[i];
  return any != 0;
}

}  // namespace common::simd

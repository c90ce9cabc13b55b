#pragma once

#include <bit>
#include <cstdint>
#include <utility>

#include "common/simd/pack.hpp"

namespace common::simd {

// The elements of a table at the given places, one for each lane.
template <AnyPack P>
SIMD_INLINE P Gather(const typename P::Scalar* table, const std::int32_t* places) {
  using Register [[gnu::vector_size(sizeof(P))]] = typename P::Scalar;
  const auto pick = [=]<int... kLane>(std::integer_sequence<int, kLane...>) [[gnu::always_inline]] {
    return Register{table[places[kLane]]...};
  };
  return std::bit_cast<P>(pick(std::make_integer_sequence<int, P::kLanes>()));
}

// The same, faster, for a table with as many elements as there are lanes.
template <int Lanes>
SIMD_INLINE Pack<float, Lanes> GatherSmall(const float* table, const std::int32_t* places) {
#if __has_builtin(__builtin_shuffle)
  using Places [[gnu::vector_size(sizeof(float) * Lanes)]] = std::int32_t;
  using Register [[gnu::vector_size(sizeof(float) * Lanes)]] = float;
  Places lanes;
  std::memcpy(&lanes, places, sizeof lanes);
  const auto elements = std::bit_cast<Register>(Pack<float, Lanes>::Load(table));
  return std::bit_cast<Pack<float, Lanes>>(__builtin_shuffle(elements, lanes));
#else
  return Gather<Pack<float, Lanes>>(table, places);
#endif
}

// Whether any lane of `a` is smaller than that of `b`.
template <int Lanes>
SIMD_INLINE bool AnyLess(const Pack<float, Lanes>& a, const Pack<float, Lanes>& b) {
  using Register [[gnu::vector_size(sizeof(float) * Lanes)]] = float;
  using Bits [[gnu::vector_size(sizeof(float) * Lanes)]] = std::uint64_t;
  const auto less = std::bit_cast<Bits>(std::bit_cast<Register>(a) < std::bit_cast<Register>(b));
  std::uint64_t any = 0;
  for (int i = 0; i < Lanes / 2; ++i) any |= less[i];
  return any != 0;
}

}  // namespace common::simd

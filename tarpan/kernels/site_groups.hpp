#pragma once

#include <array>

#include "common/simd/pack.hpp"

// Values of several sites, 20 states each, at one rate. A matrix is then read once for all of them.
namespace tarpan {

inline constexpr int kSitesInGroup = 4;  // as many as the registers hold
using GroupPlaces = std::array<const double*, kSitesInGroup>;

struct TwentyValues {
  using Eight = common::simd::Pack<double, 8>;
  using Four = common::simd::Pack<double, 4>;
  Eight first, second;
  Four last;

  SIMD_INLINE static TwentyValues Load(const double* from) {
    return {Eight::Load(from), Eight::Load(from + 8), Four::Load(from + 16)};
  }
  SIMD_INLINE void Store(double* to) const {
    first.Store(to);
    second.Store(to + 8);
    last.Store(to + 16);
  }
  SIMD_INLINE TwentyValues Times(double factor) const {
    const Eight factors(factor);
    // Taken from the same register, it costs nothing.
    const Eight::Register lanes = factors.AsRegister();
    const Four fourFactors(__builtin_shufflevector(lanes, lanes, 0, 1, 2, 3));
    return {first * factors, second * factors, last * fourFactors};
  }
  SIMD_INLINE TwentyValues& operator+=(const TwentyValues& other) {
    first += other.first;
    second += other.second;
    last += other.last;
    return *this;
  }
  SIMD_INLINE TwentyValues& operator*=(const TwentyValues& other) {
    first *= other.first;
    second *= other.second;
    last *= other.last;
    return *this;
  }
  // Each fourth value, beginning with the first four.
  SIMD_INLINE Four AddFours() const {
    const Eight::Register a = first.AsRegister(), b = second.AsRegister();
    return Four(__builtin_shufflevector(a, a, 0, 1, 2, 3)) +
           Four(__builtin_shufflevector(a, a, 4, 5, 6, 7)) +
           Four(__builtin_shufflevector(b, b, 0, 1, 2, 3)) +
           Four(__builtin_shufflevector(b, b, 4, 5, 6, 7)) + last;
  }
};
using SiteGroup = std::array<TwentyValues, kSitesInGroup>;

SIMD_INLINE SiteGroup LoadGroup(const GroupPlaces& places) {
  SiteGroup values;
  SIMD_UNROLL
  for (int n = 0; n < kSitesInGroup; ++n) values[n] = TwentyValues::Load(places[n]);
  return values;
}

SIMD_INLINE SiteGroup& operator*=(SiteGroup& values, const SiteGroup& others) {
  SIMD_UNROLL
  for (int n = 0; n < kSitesInGroup; ++n) values[n] *= others[n];
  return values;
}

// For each site the sum of the columns `from`, `from` + `step` ..., each times that element of the
// site's vector.
SIMD_INLINE SiteGroup AddColumns(const double* columns, const GroupPlaces& vectors, int from,
                                 int step) {
  SiteGroup sums;
  const TwentyValues column = TwentyValues::Load(columns + from * 20);
  SIMD_UNROLL
  for (int n = 0; n < kSitesInGroup; ++n) sums[n] = column.Times(vectors[n][from]);
#pragma GCC unroll 4
  for (int k = from + step; k < 20; k += step) {
    const TwentyValues next = TwentyValues::Load(columns + k * 20);
    SIMD_UNROLL
    for (int n = 0; n < kSitesInGroup; ++n) sums[n] += next.Times(vectors[n][k]);
  }
  return sums;
}

// The products of a matrix and each vector. Adds as SumOrder::kEvenOdd says.
SIMD_INLINE SiteGroup MultiplyGroup(const double* columns, const GroupPlaces& vectors) {
  SiteGroup sums = AddColumns(columns, vectors, 0, 2);
  const SiteGroup odd = AddColumns(columns, vectors, 1, 2);
  SIMD_UNROLL
  for (int n = 0; n < kSitesInGroup; ++n) sums[n] += odd[n];
  return sums;
}

// The probabilities, by state at a node, of what lies behind a child.
template <bool IsTip>
SIMD_INLINE SiteGroup GroupBehind(const double* columns, const GroupPlaces& values) {
  if constexpr (IsTip) return LoadGroup(values);
  return MultiplyGroup(columns, values);
}

// The places of the next rate.
SIMD_INLINE void GoOn(GroupPlaces& places) {
  SIMD_UNROLL
  for (int n = 0; n < kSitesInGroup; ++n) places[n] += 20;
}

}  // namespace tarpan

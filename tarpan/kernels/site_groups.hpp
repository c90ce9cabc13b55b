#pragma once

#include <array>
#include <cstdint>

#include "common/simd/pack.hpp"

// Values of several sites, 20 states each, at one rate. A matrix is then read once for all of them.
// Both kinds give the same digits. A column of a matrix has kColumn numbers: 20, and where a
// register has more room, the last four again.
namespace tarpan {

template <int Sites>
using GroupPlaces = std::array<const double*, Sites>;

// Operations that both groups do register by register.
template <class Group, class Pack, int Packs>
struct GroupPacks {
  std::array<Pack, Packs> packs;

  SIMD_INLINE Group& operator+=(const Group& other) {
    SIMD_UNROLL
    for (int i = 0; i < Packs; ++i) packs[i] += other.packs[i];
    return static_cast<Group&>(*this);
  }
  SIMD_INLINE Group& operator*=(const Group& other) {
    SIMD_UNROLL
    for (int i = 0; i < Packs; ++i) packs[i] *= other.packs[i];
    return static_cast<Group&>(*this);
  }
};

// For registers of two or four numbers.
template <int Sites, int Lanes>
struct NarrowGroup
    : GroupPacks<NarrowGroup<Sites, Lanes>, common::simd::Pack<double, Lanes>, Sites * 20 / Lanes> {
  static constexpr int kSites = Sites, kColumn = 20, kPacks = Sites * 20 / Lanes;
  using Pack = common::simd::Pack<double, Lanes>;
  using Four = common::simd::Pack<double, 4>;
  using Places = GroupPlaces<kSites>;

  SIMD_INLINE static void ScaleColumn(const double* column, double factor, double* to) {
    for (int i = 0; i < 20; i += Lanes) {
      (Pack::Load(column + i) * Pack(factor - typename Pack::Register{})).Store(to + i);
    }
  }
  SIMD_INLINE static NarrowGroup Load(const Places& places) {
    NarrowGroup values;
    SIMD_UNROLL
    for (int i = 0; i < kPacks; ++i) {
      values.packs[i] = Pack::Load(places[i % kSites] + i / kSites * Lanes);
    }
    return values;
  }
  SIMD_INLINE void Store(const std::array<double*, kSites>& places) const {
    SIMD_UNROLL
    for (int i = 0; i < kPacks; ++i) {
      this->packs[i].Store(places[i % kSites] + i / kSites * Lanes);
    }
  }
  // Calls function(pack, product) for the products of a column and the element `k` of each site's
  // vector.
  template <class Function>
  SIMD_INLINE void Multiply(const double* column, const Places& vectors, int k,
                            const Function& function) {
    std::array<Pack, kSites> factors;
    SIMD_UNROLL
    for (int n = 0; n < kSites; ++n) factors[n] = Pack(vectors[n][k] - typename Pack::Register{});
    SIMD_UNROLL
    for (int i = 0; i < kPacks; ++i) {
      function(this->packs[i], Pack::Load(column + i / kSites * Lanes) * factors[i % kSites]);
    }
  }
  // For each site the sums of each fourth value.
  SIMD_INLINE std::array<Four, kSites> AddFours() const {
    std::array<Four, kSites> sums;
    for (int n = 0; n < kSites; ++n) {
      std::array<double, 20> values{};
      for (int i = 0; i < 20 / Lanes; ++i) this->packs[i * kSites + n].Store(&values[i * Lanes]);
      sums[n] = Four::Load(values.data());
      for (int i = 4; i < 20; i += 4) sums[n] += Four::Load(&values[i]);
    }
    return sums;
  }
};

// For registers of eight numbers. The last four states of two sites share one.
struct WideGroup : GroupPacks<WideGroup, common::simd::Pack<double, 8>, 10> {
  static constexpr int kSites = 4;
  static constexpr int kColumn = 24;
  using Four = common::simd::Pack<double, 4>;
  using Eight = common::simd::Pack<double, 8>;
  using Pack = Eight;
  using Places = GroupPlaces<kSites>;

  SIMD_INLINE static void ScaleColumn(const double* column, double factor, double* to) {
    const Eight factors = Repeat(factor);
    const Four last = Four::Load(column + 16);
    (Eight::Load(column) * factors).Store(to);
    (Eight::Load(column + 8) * factors).Store(to + 8);
    (Join(last, last) * factors).Store(to + 16);
  }
  // Site n has packs 2n and 2n + 1 and half of pack 8 + n / 2.
  SIMD_INLINE static WideGroup Load(const Places& places) {
    WideGroup values;
    SIMD_UNROLL
    for (int i = 0; i < 8; ++i) values.packs[i] = Eight::Load(places[i / 2] + i % 2 * 8);
    SIMD_UNROLL
    for (int i = 0; i < 2; ++i) {
      values.packs[8 + i] =
          Join(Four::Load(places[2 * i] + 16), Four::Load(places[2 * i + 1] + 16));
    }
    return values;
  }
  SIMD_INLINE void Store(const std::array<double*, kSites>& places) const {
    SIMD_UNROLL
    for (int i = 0; i < 8; ++i) packs[i].Store(places[i / 2] + i % 2 * 8);
    SIMD_UNROLL
    for (int n = 0; n < kSites; ++n) LastFour(n).Store(places[n] + 16);
  }
  template <class Function>
  SIMD_INLINE void Multiply(const double* column, const Places& vectors, int k,
                            const Function& function) {
    const Eight first = Eight::Load(column), second = Eight::Load(column + 8),
                last = Eight::Load(column + 16);
    SIMD_UNROLL
    for (int n = 0; n < kSites; n += 2) {
      const Eight factor = Repeat(vectors[n][k]), next = Repeat(vectors[n + 1][k]);
      function(packs[2 * n], first * factor);
      function(packs[2 * n + 1], second * factor);
      function(packs[2 * n + 2], first * next);
      function(packs[2 * n + 3], second * next);
      function(packs[8 + n / 2], last * LowerAndUpper(factor, next));
    }
  }
  SIMD_INLINE std::array<Four, kSites> AddFours() const {
    std::array<Four, kSites> sums;
    SIMD_UNROLL
    for (int n = 0; n < kSites; ++n) {
      sums[n] = Half(packs[2 * n], 0) + Half(packs[2 * n], 1) + Half(packs[2 * n + 1], 0) +
                Half(packs[2 * n + 1], 1) + LastFour(n);
    }
    return sums;
  }

 private:
  // The subtraction is none, but compilers know what to make of it.
  SIMD_INLINE static Eight Repeat(double value) { return Eight(value - Eight::Register{}); }
  // The lower half of one and the upper half of another. Unlike a shuffle, it can be done wherever
  // the processor has time.
  SIMD_INLINE static Eight LowerAndUpper(const Eight& lower, const Eight& upper) {
    using Choice [[gnu::vector_size(64)]] = std::int64_t;
    const Choice isLower = {-1, -1, -1, -1, 0, 0, 0, 0};
    return Eight(isLower ? lower.AsRegister() : upper.AsRegister());
  }
  SIMD_INLINE static Eight Join(const Four& lower, const Four& upper) {
    return Eight(
        __builtin_shufflevector(lower.AsRegister(), upper.AsRegister(), 0, 1, 2, 3, 4, 5, 6, 7));
  }
  SIMD_INLINE static Four Half(const Eight& pack, int half) {
    const Eight::Register lanes = pack.AsRegister();
    return Four(half == 0 ? __builtin_shufflevector(lanes, lanes, 0, 1, 2, 3)
                          : __builtin_shufflevector(lanes, lanes, 4, 5, 6, 7));
  }
  SIMD_INLINE Four LastFour(int n) const { return Half(packs[8 + n / 2], n % 2); }
};

// For each site the sum of the columns `from`, `from` + `step` ..., each times that element of the
// site's vector.
template <class Group>
SIMD_INLINE Group AddGroupColumns(const double* columns, const typename Group::Places& vectors,
                                  int from, int step) {
  using Pack = typename Group::Pack;
  Group sums;
  sums.Multiply(
      columns + from * Group::kColumn, vectors, from,
      [](Pack & sum, const Pack& product) __attribute__((always_inline)) { sum = product; });
#pragma GCC unroll 4
  for (int k = from + step; k < 20; k += step) {
    sums.Multiply(
        columns + k * Group::kColumn, vectors, k,
        [](Pack & sum, const Pack& product) __attribute__((always_inline)) { sum += product; });
  }
  return sums;
}

// The products of a matrix and each vector. Adds as SumOrder::kEvenOdd says.
template <class Group>
SIMD_INLINE Group MultiplyGroup(const double* columns, const typename Group::Places& vectors) {
  Group sums = AddGroupColumns<Group>(columns, vectors, 0, 2);
  return sums += AddGroupColumns<Group>(columns, vectors, 1, 2);
}

}  // namespace tarpan

#pragma once

#include <array>
#include <concepts>
#include <cstring>

// Several numbers that are handled as one. Both types have the same interface and give the same
// digits, since every operation acts on each lane alone:
// - Pack is a vector register, or as many as the processor that a function is compiled for needs.
// - PlainPack is an array, for tests and for compilers without vector types.
//
// A kernel is an always-inlined template (SIMD_INLINE) that is called by a thin function marked
// SIMD_CLONES: that one is compiled for AVX2 and for every processor, and the machine chooses when
// the program starts.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#define SIMD_INLINE inline  // full of checks, an inlined kernel takes a minute to compile
#else
#define SIMD_INLINE [[gnu::always_inline]] inline
#endif
// Before a loop of constant length over packs: it is written out, so that they stay in registers.
#define SIMD_UNROLL _Pragma("GCC unroll 16")
// SIMD_WIDE marks one that is only called where HasWideRegisters() holds: eight doubles fill one.
#if defined(__x86_64__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
#define SIMD_CLONES [[gnu::target_clones("avx2", "default")]]
#define SIMD_WIDE [[gnu::target("avx512f")]]
#else
#define SIMD_CLONES  // the sanitizers can't run the choice, which comes before their own start
#define SIMD_WIDE
#endif

namespace common::simd {

// What the processor offers.
#if defined(__x86_64__)
inline bool HasAvx2() { return __builtin_cpu_supports("avx2") != 0; }
inline bool HasWideRegisters() { return __builtin_cpu_supports("avx512f") != 0; }
#else
inline bool HasAvx2() { return false; }
inline bool HasWideRegisters() { return false; }
#endif

// Like std::bit_cast, which can stay a call without optimisation: registers of one processor can't
// be handed to a function that is compiled for another.
template <class To, class From>
SIMD_INLINE To BitCast(const From& from) {
  return __builtin_bit_cast(To, from);
}

template <std::floating_point T, int Lanes>
class Pack {
 public:
  using Scalar = T;
  static constexpr int kLanes = Lanes;
  using Register [[gnu::vector_size(sizeof(T) * Lanes)]] = T;

  SIMD_INLINE Pack() : lanes_{} {}
  SIMD_INLINE explicit Pack(const Register& lanes) : lanes_(lanes) {}
  // By way of an array, which the compiler turns into a single instruction.
  SIMD_INLINE explicit Pack(T value) {
    std::array<T, Lanes> values{};
    values.fill(value);
    std::memcpy(&lanes_, values.data(), sizeof lanes_);
  }

  // The address needs no alignment.
  SIMD_INLINE static Pack Load(const T* from) {
    Pack pack;
    std::memcpy(&pack.lanes_, from, sizeof pack.lanes_);
    return pack;
  }
  SIMD_INLINE void Store(T* to) const { std::memcpy(to, &lanes_, sizeof lanes_); }
  // As numbers of another type.
  template <class Other>
  SIMD_INLINE void StoreAs(Other* to) const {
    using Others [[gnu::vector_size(sizeof(Other) * Lanes)]] = Other;
    const auto others = __builtin_convertvector(lanes_, Others);
    std::memcpy(to, &others, sizeof others);
  }
  SIMD_INLINE T operator[](int lane) const { return lanes_[lane]; }
  SIMD_INLINE Register AsRegister() const { return lanes_; }

  SIMD_INLINE Pack& operator+=(const Pack& other) { return lanes_ += other.lanes_, *this; }
  SIMD_INLINE Pack& operator-=(const Pack& other) { return lanes_ -= other.lanes_, *this; }
  SIMD_INLINE Pack& operator*=(const Pack& other) { return lanes_ *= other.lanes_, *this; }
  SIMD_INLINE Pack& operator/=(const Pack& other) { return lanes_ /= other.lanes_, *this; }
  SIMD_INLINE friend Pack Max(const Pack& a, const Pack& b) {
    Pack larger;
    larger.lanes_ = a.lanes_ > b.lanes_ ? a.lanes_ : b.lanes_;
    return larger;
  }
  // In each lane `yes` where a is smaller than b, else `no`.
  SIMD_INLINE friend Pack IfLess(const Pack& a, const Pack& b, const Pack& yes, const Pack& no) {
    return Pack(a.lanes_ < b.lanes_ ? yes.lanes_ : no.lanes_);
  }

 private:
  Register lanes_;
};

template <std::floating_point T, int Lanes>
class PlainPack {
 public:
  using Scalar = T;
  static constexpr int kLanes = Lanes;

  PlainPack() : lanes_{} {}
  explicit PlainPack(T value) { lanes_.fill(value); }

  static PlainPack Load(const T* from) {
    PlainPack pack;
    for (int i = 0; i < Lanes; ++i) pack.lanes_[i] = from[i];
    return pack;
  }
  void Store(T* to) const {
    for (int i = 0; i < Lanes; ++i) to[i] = lanes_[i];
  }
  T operator[](int lane) const { return lanes_[lane]; }

  PlainPack& operator+=(const PlainPack& other) {
    for (int i = 0; i < Lanes; ++i) lanes_[i] += other.lanes_[i];
    return *this;
  }
  PlainPack& operator-=(const PlainPack& other) {
    for (int i = 0; i < Lanes; ++i) lanes_[i] -= other.lanes_[i];
    return *this;
  }
  PlainPack& operator*=(const PlainPack& other) {
    for (int i = 0; i < Lanes; ++i) lanes_[i] *= other.lanes_[i];
    return *this;
  }
  PlainPack& operator/=(const PlainPack& other) {
    for (int i = 0; i < Lanes; ++i) lanes_[i] /= other.lanes_[i];
    return *this;
  }
  friend PlainPack Max(const PlainPack& a, const PlainPack& b) {
    PlainPack larger;
    for (int i = 0; i < Lanes; ++i) larger.lanes_[i] = a[i] > b[i] ? a[i] : b[i];
    return larger;
  }
  friend PlainPack IfLess(const PlainPack& a, const PlainPack& b, const PlainPack& yes,
                          const PlainPack& no) {
    PlainPack chosen;
    for (int i = 0; i < Lanes; ++i) chosen.lanes_[i] = a[i] < b[i] ? yes[i] : no[i];
    return chosen;
  }

 private:
  std::array<T, Lanes> lanes_;
};

template <class P>
concept AnyPack = requires(P a, const typename P::Scalar* from) {
  P::kLanes;
  P::Load(from);
  a += a;
};

template <AnyPack P>
SIMD_INLINE P operator+(P a, const P& b) {
  return a += b;
}
template <AnyPack P>
SIMD_INLINE P operator-(P a, const P& b) {
  return a -= b;
}
template <AnyPack P>
SIMD_INLINE P operator*(P a, const P& b) {
  return a *= b;
}
template <AnyPack P>
SIMD_INLINE P operator/(P a, const P& b) {
  return a /= b;
}

// The lanes added in order, the first one first.
template <AnyPack P>
SIMD_INLINE typename P::Scalar Sum(const P& pack) {
  typename P::Scalar sum = pack[0];
  for (int i = 1; i < P::kLanes; ++i) sum += pack[i];
  return sum;
}

}  // namespace common::simd

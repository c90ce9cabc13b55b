/*
 * Keeps four 64-bit words in one vector type, so that an operator works on all of them together.
 * Words enter through Load, are combined as whole values, and leave through Store or shrink to one
 * answer in Any and Count.
 */
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>

#include "common/simd/pack.hpp"

namespace common::simd {

// 256 bits that are handled as one.
class Bits {
 public:
  static constexpr int kWords = 4;
  static constexpr int kCount = 64 * kWords;
  using Register [[gnu::vector_size(8 * kWords)]] = std::uint64_t;

  SIMD_INLINE Bits() : words_{} {}
  // The address needs no alignment.
  SIMD_INLINE static Bits Load(const std::uint64_t* from) {
    Bits bits;
    std::memcpy(&bits.words_, from, sizeof bits.words_);
    return bits;
  }
  SIMD_INLINE void Store(std::uint64_t* to) const { std::memcpy(to, &words_, sizeof words_); }

  SIMD_INLINE friend Bits operator&(const Bits& a, const Bits& b) { return a.words_ & b.words_; }
  SIMD_INLINE friend Bits operator|(const Bits& a, const Bits& b) { return a.words_ | b.words_; }
  SIMD_INLINE friend Bits operator^(const Bits& a, const Bits& b) { return a.words_ ^ b.words_; }
  SIMD_INLINE friend Bits operator~(const Bits& a) { return ~a.words_; }

  SIMD_INLINE bool Any() const {
    std::uint64_t any = 0;
    // The words are merged without leaving early, since a loop of fixed length can be unrolled.
    SIMD_UNROLL for (int i = 0; i < kWords; ++i) any |= words_[i];
    return any != 0;
  }
  // How many bits are set.
  SIMD_INLINE int Count() const {
    int count = 0;
    SIMD_UNROLL for (int i = 0; i < kWords; ++i) count += std::popcount(words_[i]);
    return count;
  }

 private:
  // Implicit, so that an operator can return the register its expression yields; private, so that
  // other code has to go through Load.
  SIMD_INLINE Bits(const Register& words) : words_(words) {}  // NOLINT: only the operators use it
  Register words_;
};

}  // namespace common::simd

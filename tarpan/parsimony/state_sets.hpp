#pragma once

#include <cstdint>

#include "common/simd/bits.hpp"

namespace tarpan {

// The states that a subtree allows at its root, for `kBlockColumns` columns at once: a bit for each
// column, first those of state 0, then of state 1 and so on. Each state takes `kBlockWords`.
inline constexpr int kBlockColumns = common::simd::Bits::kCount;
inline constexpr int kBlockWords = common::simd::Bits::kWords;

// Joins two subtrees: in each column the states that both allow, or if there are none, the states
// that one of them allows. Returns whether that differs from `before`, which may be `out` itself.
bool JoinSets(int states, const std::uint64_t* a, const std::uint64_t* b,
              const std::uint64_t* before, std::uint64_t* out);

// The columns in which the two subtrees have no state in common: each costs a change.
int CountChanges(int states, const std::uint64_t* a, const std::uint64_t* b);

// The changes that it costs to put subtree c into the branch between a and b.
int CountChanges(int states, const std::uint64_t* a, const std::uint64_t* b,
                 const std::uint64_t* c);

}  // namespace tarpan

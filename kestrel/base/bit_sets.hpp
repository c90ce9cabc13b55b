#pragma once

#include <span>
#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

// A set of elements 0 to m - 1: element i is bit i % 32 of word i / 32. Bits beyond the last
// element are 0. Functions on two sets take sets of the same number of words.
using BitSet = std::vector<BitsLong>;

constexpr int WordsInBitSet(int elements) { return (elements - 1) / nBitsInALong + 1; }
constexpr BitsLong BitOf(int i) { return BitsLong{1} << (i % nBitsInALong); }

inline void SetBit(int i, std::span<BitsLong> set) { set[i / nBitsInALong] |= BitOf(i); }
inline void ClearBit(int i, std::span<BitsLong> set) { set[i / nBitsInALong] &= ~BitOf(i); }
inline void FlipOneBit(int i, std::span<BitsLong> set) { set[i / nBitsInALong] ^= BitOf(i); }
inline bool IsBitSet(int i, std::span<const BitsLong> set) {
  return (set[i / nBitsInALong] & BitOf(i)) != 0;
}

void ClearBits(std::span<BitsLong> set);
// The complement of the set within `mask`, when the set lies inside it.
void FlipBits(std::span<BitsLong> set, std::span<const BitsLong> mask);
int NumBits(std::span<const BitsLong> set);

// The lowest element, and the lowest above i; 32 times the number of words when there is none.
int FirstTaxonInPartition(std::span<const BitsLong> set);
int NextTaxonInPartition(int i, std::span<const BitsLong> set);

bool IsSectionEmpty(std::span<const BitsLong> a, std::span<const BitsLong> b);
bool IsPartNested(std::span<const BitsLong> a, std::span<const BitsLong> b);  // a lies within b
// Whether a and b are disjoint or a lies within b. Pass the smaller set first.
bool IsPartCompatible(std::span<const BitsLong> a, std::span<const BitsLong> b);
bool IsUnionEqThird(std::span<const BitsLong> a, std::span<const BitsLong> b,
                    std::span<const BitsLong> c);

// Stores at `row`, to which the list grows, the set of the elements whose flag is 1.
void AddBitfield(std::vector<BitSet>& list, int row, std::span<const int> flags);

// Place of the pair i, j (different, below n) in the row-wise packed upper triangle of n x n.
constexpr int UpperTriangIndex(int i, int j, int n) {
  const int row = i < j ? i : j;
  const int column = i < j ? j : i;
  return (2 * n - row - 3) * row / 2 + column - 1;
}

constexpr int Flip01(int x) { return x == 0 ? 1 : 0; }

}  // namespace kestrel

/*
 * Works on sets stored as 32-bit words, word by word: it clears, complements, counts, walks and
 * compares them. The comparisons stop at the first word that decides against them. Loops over
 * several sets take their length from the first, so the others must have at least as many words.
 */
#include "kestrel/base/bit_sets.hpp"

#include <algorithm>
#include <bit>

namespace kestrel {

void ClearBits(std::span<BitsLong> set) { std::ranges::fill(set, 0); }

void FlipBits(std::span<BitsLong> set, std::span<const BitsLong> mask) {
  for (std::size_t i = 0; i < set.size(); ++i) set[i] ^= mask[i];
}

int NumBits(std::span<const BitsLong> set) {
  int count = 0;
  for (const BitsLong word : set) count += std::popcount(word);
  return count;
}

// Starting after -1 lets element 0 be found too.
int FirstTaxonInPartition(std::span<const BitsLong> set) { return NextTaxonInPartition(-1, set); }

int NextTaxonInPartition(int i, std::span<const BitsLong> set) {
  const int words = static_cast<int>(set.size());
  const int start = i + 1;
  for (int word = start / nBitsInALong; word < words; ++word) {
    BitsLong bits = set[word];
    // Only the first word looked at can hold elements up to i, which are masked off here. After 31
    // the search starts at bit 0 of word 1; after 63 in a set of two words the loop doesn't run,
    // and the result is 64.
    if (word == start / nBitsInALong) bits &= safeLongWithAllBitsSet << (start % nBitsInALong);
    if (bits != 0) return word * nBitsInALong + std::countr_zero(bits);
  }
  return words * nBitsInALong;
}

bool IsSectionEmpty(std::span<const BitsLong> a, std::span<const BitsLong> b) {
  for (std::size_t i = 0; i < a.size(); ++i) {
    if ((a[i] & b[i]) != 0) return NO;
  }
  return YES;
}

bool IsPartNested(std::span<const BitsLong> a, std::span<const BitsLong> b) {
  for (std::size_t i = 0; i < a.size(); ++i) {
    // Bits of a that b lacks.
    if ((a[i] & ~b[i]) != 0) return NO;
  }
  return YES;
}

bool IsPartCompatible(std::span<const BitsLong> a, std::span<const BitsLong> b) {
  return IsSectionEmpty(a, b) || IsPartNested(a, b);
}

bool IsUnionEqThird(std::span<const BitsLong> a, std::span<const BitsLong> b,
                    std::span<const BitsLong> c) {
  for (std::size_t i = 0; i < a.size(); ++i) {
    if ((a[i] | b[i]) != c[i]) return NO;
  }
  return YES;
}

void AddBitfield(std::vector<BitSet>& list, int row, std::span<const int> flags) {
  const int elements = static_cast<int>(flags.size());
  // The list ends at `row` afterwards. Rows it grew past stay without words.
  list.resize(row + 1);
  list[row].assign(WordsInBitSet(elements), 0);
  for (int i = 0; i < elements; ++i) {
    if (flags[i] == 1) SetBit(i, list[row]);
  }
}

}  // namespace kestrel

/*
 * Checks the set functions mostly with sets of 40 elements, which take two words, so that elements
 * on both sides of the word boundary take part. Expected sets are written as raw words where the
 * layout matters, and otherwise built by the same helper.
 */
#include "kestrel/base/bit_sets.hpp"

#include <array>

#include <gtest/gtest.h>

namespace kestrel {
namespace {

BitSet SetOf(std::initializer_list<int> elements, int size = 40) {
  BitSet set(WordsInBitSet(size));
  for (const int i : elements) SetBit(i, set);
  return set;
}

TEST(BitSets, FindsElementsAcrossWords) {
  const BitSet set = SetOf({0, 31, 35});
  // Elements 0 and 31 are the lowest and highest bit of the first word; 35 is bit 3 of the second.
  EXPECT_EQ(set, (BitSet{0x80000001, 0x00000008}));
  EXPECT_EQ(NumBits(set), 3);
  EXPECT_EQ(FirstTaxonInPartition(set), 0);
  EXPECT_EQ(NextTaxonInPartition(0, set), 31);
  EXPECT_EQ(NextTaxonInPartition(31, set), 35);
  // 64 is 2 words times 32: no further element. From 63 the search even starts behind the last
  // word.
  EXPECT_EQ(NextTaxonInPartition(35, set), 64);
  EXPECT_EQ(NextTaxonInPartition(63, set), 64);
  EXPECT_EQ(FirstTaxonInPartition(SetOf({}, 96)), 96);
}

TEST(BitSets, ChangesSingleElementsAndComplements) {
  BitSet set = SetOf({1, 33});
  ClearBit(1, set);
  FlipOneBit(33, set);
  FlipOneBit(34, set);
  EXPECT_EQ(set, SetOf({34}));
  FlipBits(set, SetOf({32, 33, 34}));
  EXPECT_EQ(set, SetOf({32, 33}));
}

TEST(BitSets, ComparesSets) {
  EXPECT_TRUE(IsPartCompatible(SetOf({1, 35}), SetOf({1, 2, 35})));
  // The same two sets as above, the larger first: they share elements, but 2 isn't in the second.
  EXPECT_FALSE(IsPartCompatible(SetOf({1, 2, 35}), SetOf({1, 35})));
  EXPECT_TRUE(IsPartCompatible(SetOf({1}), SetOf({35})));
  EXPECT_FALSE(IsPartCompatible(SetOf({1, 35}), SetOf({35, 36})));
  EXPECT_TRUE(IsUnionEqThird(SetOf({1}), SetOf({35}), SetOf({1, 35})));
  EXPECT_FALSE(IsUnionEqThird(SetOf({1}), SetOf({35}), SetOf({1, 35, 36})));
}

TEST(BitSets, StoresOnlyFlagsThatAreOne) {
  std::vector<BitSet> list;
  AddBitfield(list, 1, std::array{1, 0, 2, 1});
  // The flag 2 is left out, which leaves bits 0 and 3. Row 0, which was never given, is an empty
  // set.
  EXPECT_EQ(list, (std::vector<BitSet>{{}, {0b1001}}));
}

TEST(BitSets, NumbersThePairsOfATriangle) {
  int expected = 0;
  for (int i = 0; i < 4; ++i) {
    for (int j = i + 1; j < 4; ++j, ++expected) {
      // The six pairs 01, 02, 03, 12, 13, 23 get 0 to 5. For 1, 2 that is (8 - 1 - 3) * 1 / 2 + 2
      // - 1 = 3.
      EXPECT_EQ(UpperTriangIndex(i, j, 4), expected);
      EXPECT_EQ(UpperTriangIndex(j, i, 4), expected);
    }
  }
}

}  // namespace
}  // namespace kestrel

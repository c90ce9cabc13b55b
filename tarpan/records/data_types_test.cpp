/*
 * Checks the data type tables where they are easiest to get wrong: ambiguous and undetermined
 * codes, the numbering of pairs, and the sizes of the tip tables.
 */
#include "tarpan/records/data_types.hpp"

#include <gtest/gtest.h>

namespace tarpan {
namespace {

TEST(DataTypesTest, GiveCodesTheirStates) {
  EXPECT_EQ(getInverseMeaning(DNA_DATA, 15), '-');
  EXPECT_EQ(getInverseMeaning(AA_DATA, 20), 'B');
  EXPECT_EQ(getBitVector(AA_DATA)[20], 1U << 2 | 1U << 3);
  EXPECT_EQ(getBitVector(AA_DATA)[22], 0xfffffU);
  EXPECT_EQ(getBitVector(GENERIC_32)[32], 0xffffffffU);
  // A or G, paired with C: the pairs AC and GC.
  EXPECT_EQ(getBitVector(SECONDARY_DATA)[0x5 << 4 | 0x2], 1U << 1 | 1U << 9);
  EXPECT_EQ(getBitVector(SECONDARY_DATA)[0xff], 0xffffU);
}

// The undetermined code needs a row too, so the lengths are 20 * 23, 16 * 256 and 32 * 33.
TEST(DataTypesTest, HaveATipRowForEveryCode) {
  EXPECT_EQ(pLengths[AA_DATA].tipVectorTableLength, 460);
  EXPECT_EQ(pLengths[SECONDARY_DATA].tipVectorTableLength, 4096);
  EXPECT_EQ(pLengths[GENERIC_32].tipVectorTableLength, 1056);
}

}  // namespace
}  // namespace tarpan

#include "kestrel/samples/split_table.hpp"

#include <gmock/gmock.h>

namespace kestrel {
namespace {

using testing::ElementsAre;

TEST(SplitTable, CountsByRun) {
  SplitTable table(2);
  const BitSet first = {6, 0};
  const BitSet second = {6, 1};
  EXPECT_EQ(table.Remove(first, 0), ERROR);
  EXPECT_EQ(table.Add(first, 0), 0);
  EXPECT_EQ(table.Add(second, 1), 1);
  EXPECT_EQ(table.Add(first, 1), 0);
  EXPECT_EQ(table.Add(first, 1), 0);
  EXPECT_THAT(table.Splits()[0].count, ElementsAre(1, 2));
  EXPECT_EQ(table.Splits()[0].totCount, 3);
  EXPECT_EQ(table.Splits()[1].partition, second);
  EXPECT_EQ(table.Remove(second, 0), ERROR);
  EXPECT_EQ(table.Remove(second, 1), NO_ERROR);
  EXPECT_EQ(table.Remove(second, 1), ERROR);
}

TEST(SplitTable, FindsEverySplitAfterGrowingAndDropping) {
  SplitTable table(1);
  constexpr int kSplits = 1000;
  for (int i = 0; i < kSplits; ++i) EXPECT_EQ(table.Add(BitSet{BitsLong(i) << 20}, 0), i);
  for (int i = 0; i < kSplits; i += 2) {
    EXPECT_EQ(table.Remove(BitSet{BitsLong(i) << 20}, 0), NO_ERROR);
  }
  table.DropEmpty();
  ASSERT_EQ(table.Splits().size(), kSplits / 2);
  for (int i = 0; i < kSplits / 2; ++i) {
    EXPECT_EQ(table.Add(BitSet{BitsLong(2 * i + 1) << 20}, 0), i);
  }
  EXPECT_EQ(table.Add(BitSet{0}, 0), kSplits / 2);
}

}  // namespace
}  // namespace kestrel

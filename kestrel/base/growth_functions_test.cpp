/*
 * Walks through all 203 groupings and checks that the conversions undo each other, then tries
 * single labels, an invalid grouping and the renumbering of an arbitrary one.
 */
#include "kestrel/base/growth_functions.hpp"

#include <array>
#include <set>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace kestrel {
namespace {

using Groups = std::array<int, 6>;
using testing::ElementsAre;

TEST(GrowthFunctionsTest, NumberAllGroupingsInLexicographicOrder) {
  std::set<Groups> seen;
  for (int index = 0; index < kGrowthFxns; ++index) {
    Groups groups{};
    FromIndexToGrowthFxn(index, groups);
    // The set's last element is the greatest so far; exceeding it each time also proves that no
    // grouping repeats.
    EXPECT_TRUE(seen.empty() || *seen.rbegin() < groups) << index;
    seen.insert(groups);
    EXPECT_EQ(FromGrowthFxnToIndex(groups), index);
    Groups renumbered = groups;
    UpdateGrowthFxn(renumbered);
    EXPECT_EQ(renumbered, groups);
  }
  EXPECT_EQ(GrowthFxnLabel(0), "111111");
  EXPECT_EQ(GrowthFxnLabel(4), "111123");
  EXPECT_EQ(GrowthFxnLabel(202), "123456");
  // Group 2 appears before any group 1, which the numbering rule excludes.
  EXPECT_EQ(FromGrowthFxnToIndex(Groups{0, 2, 0, 0, 0, 0}), -1);
}

TEST(GrowthFunctionsTest, RenumberGroupsAsTheyAppear) {
  Groups groups = {2, 2, 0, 1, 0, 2};
  UpdateGrowthFxn(groups);
  EXPECT_THAT(groups, ElementsAre(0, 0, 1, 2, 1, 0));
  EXPECT_EQ(GetKFromGrowthFxn(groups), 3);
}

}  // namespace
}  // namespace kestrel

/*
 * Scrambles a constrained tree of 12 taxa five times and checks that its groups stay whole and
 * that each round gives another topology.
 */
#include "tarpan/parsimony/scrambling.hpp"

#include <algorithm>
#include <set>
#include <string>

#include <gtest/gtest.h>

#include "tarpan/base/files.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/trees/grouping_reader.hpp"
#include "tarpan/trees/taxa_hash.hpp"
#include "tarpan/trees/testing/test_tree.hpp"

namespace tarpan {
namespace {

// Without data, nothing brings the subtrees together again.
TEST(ScramblingTest, ScramblesWhatTheGroupsLeaveFree) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(threads, {.taxa = 12, .patterns = 20});
  std::ranges::fill(tr.cdta.patternWeight, 0);
  std::string text = "((t1,t5,t9),(t2,(t7,t3)),t4,t6,t8,t10,t11,t12);";
  std::mt19937 random(1);
  // The stream reads from the buffer of `text`, so the string must outlive this call.
  treeReadLenMULT(File(fmemopen(text.data(), text.size(), "r")).get(), tr, random);
  std::set<std::uint64_t> topologies;
  for (int i = 0; i < 5; ++i) {
    ScrambleTree(tr, random);
    topologies.insert(HashOfTopology(tr));
    EXPECT_TRUE(
        KeepsGroups(tr, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}, {{1, 5, 9}, {2, 3, 7}, {3, 7}}));
  }
  // The set drops repeats, so five entries mean that no two rounds ended with the same hash.
  EXPECT_EQ(topologies.size(), 5U);
}

}  // namespace
}  // namespace tarpan

/*
 * Regroups and scrambles a tree of 12 taxa under a constraint with three groups, one nested in
 * another, and checks that the groups are whole after each successful round. MakeGroupedTree
 * builds the tree from a seed, and KeepsAllGroups holds the expected groups by taxon number.
 * Topology hashes are gathered in a set, so that its size tells how many different trees came out.
 */
#include "tarpan/parsimony/regrouping.hpp"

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

// A random tree with three groups, which the data contradict.
treeInstance MakeGroupedTree(OneThread& threads, unsigned seed) {
  treeInstance tr = MakeExampleTree(threads, {.taxa = 12, .patterns = 200, .seed = seed});
  std::string text = "((t1,t5,t9),(t2,(t7,t3)),t4,t6,t8,t10,t11,t12);";
  std::mt19937 random(seed);
  treeReadLenMULT(File(fmemopen(text.data(), text.size(), "r")).get(), tr, random);
  return tr;
}

bool KeepsAllGroups(const treeInstance& tr) {
  return KeepsGroups(tr, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}, {{1, 5, 9}, {2, 3, 7}, {3, 7}});
}

TEST(RegroupingTest, BringsAllGroupsTogetherAgain) {
  OneThread threads;
  int wholeTrees = 0;
  std::set<std::uint64_t> topologies;
  for (unsigned seed = 1; seed <= 5; ++seed) {
    treeInstance tr = MakeGroupedTree(threads, seed);
    std::mt19937 random(seed);
    const auto groupSplits = tr.groupSplits;
    const auto weights = tr.cdta.patternWeight;
    // A round that fails leaves no tree to go on with, so it ends the rounds for this seed.
    for (int i = 0; i < 4; ++i) {
      if (!RegroupTree(tr, random)) break;
      ++wholeTrees;
      topologies.insert(HashOfTopology(tr));
      EXPECT_TRUE(KeepsAllGroups(tr));
    }
    // Checked after a failed round too, so groups and weights must be put back on both ways out.
    EXPECT_EQ(tr.groupSplits, groupSplits);
    EXPECT_EQ(tr.cdta.patternWeight, weights);
  }
  // Five seeds with four rounds each give at most 20 whole trees, so no more than four may be
  // lost.
  EXPECT_GT(wholeTrees, 15);
  EXPECT_GT(topologies.size(), 8U);
}

// Without data, nothing brings the subtrees together again.
TEST(RegroupingTest, ScramblesWhatTheGroupsLeaveFree) {
  OneThread threads;
  treeInstance tr = MakeGroupedTree(threads, 1);
  std::ranges::fill(tr.cdta.patternWeight, 0);
  std::mt19937 random(1);
  std::set<std::uint64_t> topologies;
  for (int i = 0; i < 5; ++i) {
    ScrambleTree(tr, random);
    topologies.insert(HashOfTopology(tr));
    EXPECT_TRUE(KeepsAllGroups(tr));
  }
  EXPECT_EQ(topologies.size(), 5U);
}

}  // namespace
}  // namespace tarpan

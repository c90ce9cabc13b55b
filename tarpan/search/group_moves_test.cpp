/*
 * Checks that the move of a constrained group can be undone by the same search. HoldTogether makes
 * a split out of one branch of the example tree. The test takes the best tree with that group
 * moved, fits it and searches again from there, which has to bring back the first topology.
 */
#include "tarpan/search/group_moves.hpp"

#include <algorithm>

#include <gtest/gtest.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/trees/group_constraint.hpp"
#include "tarpan/trees/taxa_hash.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

// Holds the taxa behind the first branch with so many of them together.
void HoldTogether(treeInstance& tr, std::size_t taxa) {
  tr.constraintGroup.assign(tr.nodep.size(), 0);
  const std::vector<TaxaHash> behind = ConstrainedTaxa(tr);
  const std::vector<nodeptr> branches = markBranches(tr.start->back, tr.mxtips);
  // A subtree of n taxa has 2n - 1 branches, its own included: 7 for the 4 taxa here.
  const auto group = std::ranges::find_if(
      branches, [&](nodeptr p) { return markBranches(p, tr.mxtips).size() == 2 * taxa - 1; });
  ASSERT_NE(group, branches.end());
  // Both sides go in, so the split is known from either end of the branch.
  for (const nodeptr end : {*group, (*group)->back}) {
    tr.groupSplits.insert(behind[end - tr.storage.nodes.data()]);
  }
}

TEST(GroupMovesTest, FindTheWayBack) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(threads, {.taxa = 12, .patterns = 500, .gaps = 0.0, .seed = 3});
  HoldTogether(tr, 4);
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 1.0);
  const std::uint64_t truth = HashOfTopology(tr);
  const double likelihood = tr.likelihood;
  bestTreeList away(1);
  ListMovedGroups(tr, away);
  EXPECT_EQ(HashOfTopology(tr), truth);
  // Equal to the last bit, since the value is recalled with the tree and not computed anew.
  EXPECT_EQ(tr.likelihood, likelihood);
  ASSERT_EQ(away.count(), 1);
  ASSERT_NE(away.entries.front().topology, truth);

  recallBestTree(away, 1, tr);
  EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), away.entries.front().tree.likelihood, 1e-6);
  treeEvaluate(tr, 1.0);
  bestTreeList back(1);
  ListMovedGroups(tr, back);
  ASSERT_EQ(back.count(), 1);
  EXPECT_EQ(back.entries.front().topology, truth);
}

}  // namespace
}  // namespace tarpan

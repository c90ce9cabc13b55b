/*
 * Climbs from a random tree until neither sweeps nor interchanges gain anything, then checks that
 * FollowMoves still finds a better tree by way of worse ones.
 */
#include "tarpan/search/move_chains.hpp"

#include <random>

#include <gtest/gtest.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/search/sweep_series.hpp"
#include "tarpan/testing/example_tree.hpp"

namespace tarpan {
namespace {

TEST(MoveChainsTest, FindsABetterTreeBehindWorseOnes) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(
      threads, {.taxa = 12, .patterns = 100, .minBranch = 0.2, .maxBranch = 0.9, .seed = 3});
  std::mt19937 random(3);
  LinkRandomTree(tr, random);
  evaluateGenericInitrav(tr, tr.start);
  const analysisDef adef;
  SweepSeries sweeps(tr, adef, 20);
  sweeps.State().Thorough = true;
  while (sweeps.Run(1, tr.ntips) || sweeps.Interchange()) {
  }
  sweeps.TakeBest();  // no single move makes it better
  const double before = tr.likelihood;
  bestTreeList best(1);
  saveBestTree(best, tr);
  // One step tries only single moves from the best tree, so it must fail. The next call starts
  // afresh and may go on from worse trees.
  EXPECT_FALSE(FollowMoves(tr, 1, best));
  ASSERT_TRUE(FollowMoves(tr, 50, best));
  recallBestTree(best, 1, tr);
  EXPECT_GT(evaluateGeneric(tr, tr.start), before + 1.0);
}

}  // namespace
}  // namespace tarpan

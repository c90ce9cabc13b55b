/*
 * Makes two fitted trees, each by one move from the tree before, and checks that
 * SearchNearChanges, given the first as the tree and the second as the one to beat, finds the true
 * topology.
 */
#include "tarpan/search/neighbour_search.hpp"

#include <gmock/gmock.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/trees/taxa_hash.hpp"

namespace tarpan {
namespace {

// From a tree that is two moves off, by way of one that is a single move off.
TEST(NeighbourSearchTest, FindsABetterTreeBehindANeighbour) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(threads, {.taxa = 12, .patterns = 1000, .gaps = 0.0});
  const std::uint64_t truth = HashOfTopology(tr);
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 1.0);
  sprState state;
  state.Thorough = true;
  state.cutoffThreshold = 1e9;
  const auto fitWorst = [&] {
    bestTreeList neighbours(5), fitted(1);
    ListNeighbours(tr, state, 2, 1e9, neighbours);
    // The huge loss keeps no neighbour out, so the last rank is the worst of the best five.
    recallBestTree(neighbours, neighbours.count(), tr);
    treeEvaluate(tr, 1.0);
    saveBestTree(fitted, tr);
    return fitted;
  };
  // The order counts: the first call leaves its tree in tr, and the second moves on from there.
  const bestTreeList near = fitWorst(), far = fitWorst();
  ASSERT_NE(near.entries.front().topology, truth);
  ASSERT_LT(far.entries.front().tree.likelihood, near.entries.front().tree.likelihood);
  recallBestTree(near, 1, tr);
  bestTreeList found(3);
  SearchNearChanges(tr, state, 5, far.entries.front().tree, 2.5, found);
  ASSERT_GT(found.count(), 0);
  EXPECT_EQ(found.entries.front().topology, truth);
  recallBestTree(found, 1, tr);
  EXPECT_NEAR(evaluateGeneric(tr, tr.start), found.entries.front().tree.likelihood, 1e-6);
}

}  // namespace
}  // namespace tarpan

/*
 * Tests the moves on a simulated data set and on a five-tip tree. The fixture's Score fills the
 * NNI records that Make_Best_Swap and Update_Bl read, while the random moves run on a tree without
 * data.
 */
#include "sorrel/toolbox/search/nni_moves.hpp"

#include <algorithm>
#include <set>

#include <gtest/gtest.h>

#include "sorrel/base/random.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/nni_evaluation.hpp"
#include "sorrel/testing/simulated_data.hpp"
#include "sorrel/toolbox/trees/tree_checks.hpp"
#include "sorrel/trees/bipartitions.hpp"
#include "sorrel/trees/newick_reader.hpp"
#include "sorrel/trees/rearrangements.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

class NniMovesTest : public testing::Test {
 protected:
  // The order matters: scoring needs valid partial likelihoods on both sides, and the lengths are
  // saved before any edge is scored.
  void Score() {
    Lk(*tree, kBothSides);
    Record_Br_Len(*tree);
    for (Phylo_Edge& edge : tree->edges) {
      if (!edge.rght->is_tip) NNI(*tree, &edge);
    }
  }
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 8, .sites = 400}));
  std::unique_ptr<Phylo_Tree> tree = RandomTreeFor(analysis);
};

TEST_F(NniMovesTest, GainWhatTheBestEdgePromises) {
  for (int swap = 0; swap < 100; ++swap) {
    // A swap makes the old records stale, so every round scores the tree afresh.
    Score();
    const double before = tree->c_lnL;
    double best = 0.0;
    for (const Phylo_Edge& edge : tree->edges) {
      const Nni_Record& record = edge.nni;
      if (edge.rght->is_tip || record.score > -1e-3) continue;
      best = std::max(best, std::max(record.lk1, record.lk2) - before);
    }
    if (!Make_Best_Swap(*tree)) return;
    Lk(*tree);
    EXPECT_GT(tree->c_lnL, before);
    // The other lengths stay as they were, so the gain cannot exceed the best promised by a single
    // edge.
    EXPECT_LE(tree->c_lnL, before + best + 1e-6);
  }
  FAIL() << "the swaps have no end";
}

TEST_F(NniMovesTest, TakeAShareOfTheWayToTheBestLengths) {
  Score();
  for (Phylo_Edge& edge : tree->edges) {
    edge.saved_len = 1.0;
    edge.nni.len0 = 3.0;
  }
  Update_Bl(*tree, 0.75);
  // 1 + 0.75 * (3 - 1) = 2.5.
  EXPECT_EQ(tree->edges[4].len, 2.5);
}

TEST(RandomNNITest, ReachesEveryTree) {
  SeedRandom(1);
  const auto tree = Read_Tree("(a,b,(c,(d,e)))");
  Update_Dirs(*tree);
  std::set<std::vector<TipSet>> topologies;
  for (int i = 0; i < 1000; ++i) {
    const auto before = Make_Tree(5);
    Copy_Tree(*tree, *before);
    Random_NNI(1, *tree);
    // Five tips give two internal edges, and one interchange replaces the split of just one of
    // them.
    EXPECT_EQ(Compare_Bip(*tree, *before), 1);
    std::vector<TipSet> sets = Get_Bip(*tree, {0, 1, 2, 3, 4});
    // Sorting makes the same topology compare equal whatever the order of its splits.
    std::sort(sets.begin(), sets.end());
    topologies.insert(sets);
  }
  Check_Dirs(*tree);
  // There are 3 * 5 = 15 unrooted binary trees with five labelled tips.
  EXPECT_EQ(topologies.size(), 15U);
}

}  // namespace
}  // namespace sorrel

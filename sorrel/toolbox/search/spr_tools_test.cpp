/*
 * Tests the regraft operations on small trees. The random moves are judged by the topologies that
 * they reach, and need no likelihood. The fixture's tests work on a random tree of 12 simulated
 * taxa, for which SetUp makes the candidate list and brings likelihood, parsimony and the best
 * values of both up to date, as the moves expect.
 */
#include "sorrel/toolbox/search/spr_tools.hpp"

#include <algorithm>
#include <set>

#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"
#include "sorrel/base/random.hpp"
#include "sorrel/likelihood/parsimony.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/spr_candidates.hpp"
#include "sorrel/testing/simulated_data.hpp"
#include "sorrel/trees/bipartitions.hpp"
#include "sorrel/trees/newick_reader.hpp"
#include "sorrel/trees/newick_writer.hpp"

namespace sorrel {
namespace {

TEST(RandomSprTest, ReachesEveryTree) {
  SeedRandom(1);
  const auto tree = Read_Tree("(a,b,(c,(d,e)))");
  std::set<std::vector<TipSet>> topologies;
  for (int i = 0; i < 1000; ++i) {
    Random_Spr(1, *tree);
    std::vector<TipSet> sets = Get_Bip(*tree, {0, 1, 2, 3, 4});
    // The order of the splits may differ between equal topologies, so they are sorted before they
    // serve as a key.
    std::sort(sets.begin(), sets.end());
    topologies.insert(sets);
  }
  // Five tips have 15 unrooted binary trees: the fourth tip can join 3 edges and the fifth then 5.
  EXPECT_EQ(topologies.size(), 15U);
  const auto small = Read_Tree("(a,b,c)");
  EXPECT_THROW(Random_Spr(1, *small), RunEnd);
}

class SprToolsTest : public testing::Test {
 protected:
  void SetUp() override {
    Make_Spr_List(*tree);
    Lk(*tree, kBothSides);
    Pars(*tree, kBothSides);
    tree->best_lnL = tree->c_lnL;
    tree->best_pars = tree->c_pars;
  }
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 12, .sites = 300}));
  std::unique_ptr<Phylo_Tree> tree = RandomTreeFor(analysis);
};

TEST_F(SprToolsTest, ImproveATreeInOneRound) {
  const double before = tree->c_lnL;
  Spr({}, *tree);
  EXPECT_GT(tree->n_swaps, 0);
  EXPECT_GT(tree->best_lnL, before);
  // A new computation has to agree with the best value that the round kept.
  EXPECT_NEAR(Return_Lk(*tree), tree->best_lnL, 1e-6);
}

TEST_F(SprToolsTest, KeepOnlyAMoveThatPays) {
  const auto move = Make_One_Spr(*tree);
  for (Phylo_Edge& target : tree->edges) {
    // The moved subtree is the first tip alone. Its neighbour goes along as the prune node, so
    // this holds after a kept move too.
    move->prune_node = tree->nodes[0].v[0];
    move->subtree_root = &tree->nodes[0];
    move->subtree_edge = tree->nodes[0].b[0];
    move->target_edge = &target;
    // At these edges the tip hangs already, its own edge included, and a regraft would change
    // nothing.
    if (target.left == move->prune_node || target.rght == move->prune_node) continue;
    EXPECT_TRUE(Check_Spr_Move_Validity(*move));
    const std::string text = Write_Tree(*tree);
    const double before = tree->best_lnL;
    const double lnL = tree->c_lnL;
    if (Try_One_Spr_Move_Full(*move, *tree)) {
      EXPECT_GT(tree->c_lnL, before);
      EXPECT_EQ(tree->best_lnL, tree->c_lnL);
    } else {
      // A rejected move must give back the same text, thus also the order of the neighbours, and
      // the old likelihood.
      EXPECT_EQ(Write_Tree(*tree), text);
      EXPECT_NEAR(tree->c_lnL, lnL, 1e-9);
    }
  }
  EXPECT_GT(tree->n_swaps, 0);
  // Seen from the tip, the subtree is all the rest of the tree, which leaves no target outside.
  std::swap(move->prune_node, move->subtree_root);
  EXPECT_FALSE(Check_Spr_Move_Validity(*move));
}

TEST_F(SprToolsTest, ShuffleTheListButNotItsLastEntry) {
  const Spr_Candidate* const scratch = tree->spr_list.back().get();
  std::set<const Spr_Candidate*> before;
  for (const auto& move : tree->spr_list) before.insert(move.get());
  const Spr_Candidate* const first = tree->spr_list[0].get();
  Randomize_Spr_List(*tree);
  EXPECT_NE(tree->spr_list[0].get(), first);
  EXPECT_EQ(tree->spr_list.back().get(), scratch);
  std::set<const Spr_Candidate*> after;
  for (const auto& move : tree->spr_list) after.insert(move.get());
  // Sets of addresses ignore the order, so their equality shows that no candidate was lost or
  // replaced.
  EXPECT_EQ(after, before);
}

}  // namespace
}  // namespace sorrel

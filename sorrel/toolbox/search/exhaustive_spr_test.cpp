/*
 * Runs the search on simulated data from a random starting tree, checking its default settings,
 * the gain of each kind of pass, the final likelihood and the handling of odd arguments.
 */
#include "sorrel/toolbox/search/exhaustive_spr.hpp"

#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/five_branches.hpp"
#include "sorrel/search/nni_search.hpp"
#include "sorrel/testing/simulated_data.hpp"
#include "sorrel/testing/textbook.hpp"
#include "sorrel/trees/bipartitions.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

class ExhaustiveSprTest : public testing::Test {
 protected:
  // The tree is built from the analysis and the engine refers to the tree, so the members have to
  // stay in this order.
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 20, .sites = 300}));
  std::unique_ptr<Phylo_Tree> tree = RandomTreeFor(analysis);
  std::unique_ptr<SprEngine> engine = Init_SPR(*tree);
};

TEST_F(ExhaustiveSprTest, ChoosesItsSettingsByTheSizeOfTheTree) {
  const Optim_Settings& optim = analysis.options->model->optim;
  // A tree of 20 taxa has 37 edges: 37 / 5 + 1 = 8 and 37 / 10 + 1 = 4.
  EXPECT_EQ(optim.n_rgrft, 8);
  EXPECT_EQ(optim.n_globl, 4);
  EXPECT_EQ(optim.max_dist, 4);
  EXPECT_EQ(optim.n_optim, 100);
  EXPECT_EQ(optim.n_best, 8);
}

TEST_F(ExhaustiveSprTest, ImprovesTheTreeWithEveryPass) {
  double before = Return_Lk(*tree);
  EXPECT_TRUE(engine->Perform_One_SPR(0));
  EXPECT_GT(tree->c_lnL, before);
  before = tree->c_lnL;
  EXPECT_TRUE(engine->Perform_Best_SPR(0));
  EXPECT_GT(tree->c_lnL, before);
  before = tree->c_lnL;
  EXPECT_TRUE(engine->Perform_SPR_Moves(0));
  EXPECT_GT(tree->c_lnL, before);
  // The likelihood kept up through all the moves must match one computed afresh.
  EXPECT_NEAR(tree->c_lnL, TextbookLikelihood(*tree), 1e-6);
}

TEST_F(ExhaustiveSprTest, FindsTheTreeThatTheUsualSearchFinds) {
  engine->Optim_SPR(0, kAllMoves);
  // Each call may make interchanges, so it is repeated until it reports none.
  while (Check_NNI_Five_Branches(*tree)) {
  }
  const double found = tree->c_lnL;
  Simu_Loop(*tree);
  EXPECT_NEAR(found, tree->c_lnL, 0.1);
  Clean_SPR(engine);
  EXPECT_EQ(engine, nullptr);
}

TEST_F(ExhaustiveSprTest, MovesNothingAboveTheLimit) {
  const std::unique_ptr<Phylo_Tree> before = Make_Tree(20);
  Copy_Tree(*tree, *before);
  // Only 0 lifts the limit, so with -1 every subtree is too large. No candidates are gathered
  // either, which leaves the optimising rounds nothing to try.
  EXPECT_FALSE(engine->Perform_SPR_Moves(-1));
  // 17 is the number of inner edges for 20 taxa, 20 - 3, so all splits are still shared.
  EXPECT_EQ(Compare_Bip(*tree, *before), 17);
}

TEST_F(ExhaustiveSprTest, RefusesAnUnknownMethod) {
  testing::internal::CaptureStdout();
  EXPECT_THROW(engine->Optim_SPR(0, 4), RunEnd);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "\n. Unknown SPR optimization method, bailing out...\n");
}

}  // namespace
}  // namespace sorrel

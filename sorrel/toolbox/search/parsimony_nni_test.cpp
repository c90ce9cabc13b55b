/*
 * Checks the parsimony search by swaps on a random tree of 25 simulated taxa, with `g_pars` off
 * and on. One test compares the change recorded at each internal edge with the score after really
 * making the swap. The other searches twice, with a low and then a high second argument, and
 * expects the score to fall both times and to agree with a fresh computation.
 */
#include "sorrel/toolbox/search/parsimony_nni.hpp"

#include <string>

#include <gtest/gtest.h>

#include "sorrel/likelihood/parsimony.hpp"
#include "sorrel/testing/simulated_data.hpp"
#include "sorrel/trees/newick_writer.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {
namespace {

class ParsimonyNniTest : public testing::TestWithParam<bool> {
 protected:
  void SetUp() override {
    analysis.options->model->optim.g_pars = GetParam();
    tree = RandomTreeFor(analysis);
    Pars(*tree, kBothSides);
  }
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 25, .sites = 200}));
  std::unique_ptr<Phylo_Tree> tree;
};

TEST_P(ParsimonyNniTest, PromiseWhatASwapGives) {
  const int before = tree->c_pars;
  const std::string text = Write_Tree(*tree);
  for (Phylo_Edge& edge : tree->edges) {
    if (edge.rght->is_tip) continue;
    NNI_Pars(*tree, &edge);
    EXPECT_EQ(Write_Tree(*tree), text);
    EXPECT_EQ(tree->c_pars, before);
    const Nni_Record& record = edge.nni;
    if (record.best_conf == 0) {
      // The recorded score is the change in steps, so staying put goes with a best swap that would
      // cost more.
      EXPECT_GT(record.score, 0.0);
      continue;
    }
    Swap(record.swap_node_v1, record.swap_node_v2, record.swap_node_v3, record.swap_node_v4, *tree);
    EXPECT_EQ(Pars(*tree), before + record.score);
    // The outer two nodes have traded places, so naming them in reverse takes the swap back before
    // the next edge is tried.
    Swap(record.swap_node_v4, record.swap_node_v2, record.swap_node_v3, record.swap_node_v1, *tree);
    EXPECT_EQ(Pars(*tree, kBothSides), before);
  }
}

TEST_P(ParsimonyNniTest, NeverMakeTheTreeWorse) {
  int before = tree->c_pars;
  Simu_Pars(*tree, 1);
  EXPECT_LT(tree->c_pars, before);
  before = tree->c_pars;
  Simu_Pars(*tree, 1000);
  const int found = tree->c_pars;
  EXPECT_LT(found, before);
  EXPECT_EQ(Pars(*tree), found);
}
INSTANTIATE_TEST_SUITE_P(StepMatrix, ParsimonyNniTest, testing::Bool());

}  // namespace
}  // namespace sorrel

/*
 * Checks that the parsimony score is the same from whichever edge it is taken, and that a change
 * is found on the right edge. The first test runs with `g_pars` off and on.
 */
#include "sorrel/toolbox/likelihood/parsimony_steps.hpp"

#include <gtest/gtest.h>

#include "sorrel/likelihood/parsimony.hpp"
#include "sorrel/testing/simulated_data.hpp"

namespace sorrel {
namespace {

class ParsimonyStepsTest : public testing::TestWithParam<bool> {};

TEST_P(ParsimonyStepsTest, AddUpToTheTree) {
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 9, .sites = 60}));
  analysis.options->model->optim.g_pars = GetParam();
  const auto tree = RandomTreeFor(analysis);
  const int parsimony = Pars(*tree, kBothSides);
  const std::vector<std::int32_t> patterns = tree->site_pars;
  for (Phylo_Edge& edge : tree->edges) {
    int sum = 0;
    // The tree's own `curr_site` is the counter because Pars_Core reads its pattern from there.
    for (tree->curr_site = 0; tree->curr_site < tree->n_patterns; ++tree->curr_site) {
      sum += Pars_Core(&edge, *tree) * analysis.data->wght[tree->curr_site];
    }
    EXPECT_EQ(sum, parsimony);
    EXPECT_EQ(Update_Pars_At_Given_Edge(&edge, *tree), parsimony);
  }
  // Holds only if Pars_Core restored the scores after each call.
  EXPECT_EQ(tree->site_pars, patterns);
  tree->curr_site = 3;
  // A wrong value on purpose, so that the comparisons show that Site_Pars wrote the entry.
  tree->site_pars[3] = -1;
  EXPECT_EQ(Site_Pars(*tree), patterns[3]);
  EXPECT_EQ(tree->site_pars, patterns);
}
INSTANTIATE_TEST_SUITE_P(StepMatrix, ParsimonyStepsTest, testing::Bool());

TEST(OneParsStepTest, FindsTheEdgeOfAChange) {
  Analysis analysis =
      MakeAnalysis({{"a", "AC", {}}, {"b", "AC", {}}, {"c", "AG", {}}, {"d", "AG", {}}});
  const auto tree = TreeFor(analysis, "((a:1,b:1):1,c:1,d:1)");
  testing::internal::CaptureStdout();
  // The second character is C in a and b but G in c and d, so the inner edge needs the change, at
  // pattern 1 counted from 0.
  EXPECT_TRUE(One_Pars_Step(&tree->edges[0], *tree));
  EXPECT_FALSE(One_Pars_Step(&tree->edges[1], *tree));
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "\n. One parsimony step ocurred at site    1");
}

}  // namespace
}  // namespace sorrel

/*
 * Checks the edge functions on a random tree of eight taxa, and the site listing on a fixed tree
 * of four. Most tests rest on one fact: with valid sides, the likelihood is the same from
 * whichever edge it is calculated. Lengths are changed on purpose to make some sides outdated, and
 * the tests then look at which ones were renewed.
 */
#include "sorrel/toolbox/likelihood/edge_likelihoods.hpp"

#include <algorithm>

#include <gtest/gtest.h>

#include "common/format.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/testing/simulated_data.hpp"

namespace sorrel {
namespace {

class EdgeLikelihoodsTest : public testing::Test {
 protected:
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 8, .sites = 50}));
  std::unique_ptr<Phylo_Tree> tree = RandomTreeFor(analysis);
};

TEST_F(EdgeLikelihoodsTest, AgreeAfterALengthHasChanged) {
  Lk(*tree, kBothSides);
  for (Phylo_Edge& edge : tree->edges) {
    // The longer lengths stay, so the changes add up over the loop and each round starts from the
    // sides that the last one renewed.
    edge.len += 0.3;
    // The edge's own sides don't depend on its length.
    const double likelihood = Lk_At_Given_Edge(&edge, *tree);
    EXPECT_NEAR(Update_All_Partial_Lk(&edge, *tree), likelihood, 1e-9);
    for (Phylo_Edge& other : tree->edges) {
      EXPECT_NEAR(Lk_At_Given_Edge(&other, *tree), likelihood, 1e-9);
    }
  }
}

TEST_F(EdgeLikelihoodsTest, CanLeaveOneSideAsItIs) {
  Lk(*tree, kBothSides);
  // The right end must be internal, or there would be no partial likelihood to renew on that side.
  Phylo_Edge& edge = *std::ranges::find_if(
      tree->edges, [](const Phylo_Edge& candidate) { return !candidate.rght->is_tip; });
  Phylo_Edge& behindLeft = *edge.left->b[edge.left_dirs[0]];
  const double before = tree->c_lnL;
  behindLeft.len += 1.0;
  const double after = Update_Lk_At_Given_Edge(&edge, *tree);
  // The length is back, but the left side of `edge` still dates from the longer one.
  behindLeft.len -= 1.0;
  // Leaving out the left end keeps its outdated side and so the value `after`. The next call
  // renews that side and gives `before`, so the two can't change places.
  EXPECT_NEAR(Update_Lk_At_Given_Edge_Excluding(&edge, *tree, edge.left), after, 1e-9);
  EXPECT_NEAR(Update_Lk_At_Given_Edge_Excluding(&edge, *tree, edge.rght), before, 1e-9);
}

TEST_F(EdgeLikelihoodsTest, ArePrintedForASubtree) {
  Lk(*tree, kBothSides);
  const double likelihood = tree->c_lnL;
  Phylo_Node* const tip = &tree->nodes[0];
  testing::internal::CaptureStdout();
  Print_Lk_Given_Edge_Recurr(tip, tip->v[0], tip->b[0], *tree);
  const std::string all = testing::internal::GetCapturedStdout();
  // An unrooted tree of 8 taxa has 2 * 8 - 3 = 13 edges, and each prints one line break. Starting
  // at a tip reaches them all.
  EXPECT_EQ(std::ranges::count(all, '\n'), 13);
  testing::internal::CaptureStdout();
  // With the ends exchanged the tip is `d`, nothing lies behind it, and one line is printed.
  Print_Lk_Given_Edge_Recurr(tip->v[0], tip, tip->b[0], *tree);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            common::Format("\n___ Edge %3d (left=%3d rght=%3d) lnL=%f", tip->b[0]->num,
                           tip->v[0]->num, 0, likelihood));
}

TEST_F(EdgeLikelihoodsTest, AddUpOverTheSites) {
  Lk(*tree);
  const double likelihood = tree->c_lnL;
  double sum = 0.0;
  // The tree's own field is the loop counter because Site_Lk reads the pattern from it.
  for (tree->curr_site = 0; tree->curr_site < tree->n_patterns; ++tree->curr_site) {
    sum += analysis.data->wght[tree->curr_site] * Site_Lk(*tree);
  }
  EXPECT_NEAR(sum, likelihood, 1e-9);
  analysis.data->wght[0] = 0;
  // The loop left this at n_patterns, one past the last pattern.
  tree->curr_site = 0;
  EXPECT_EQ(Site_Lk(*tree), 0.0);
}

TEST(JFTest, ListsSitesAndSupports) {
  // The columns AAAA, AAAA and CCGG make two patterns with weights 2 and 1, so the first value is
  // expected twice.
  Analysis analysis =
      MakeAnalysis({{"a", "AAC", {}}, {"b", "AAC", {}}, {"c", "AAG", {}}, {"d", "AAG", {}}});
  const auto tree = TreeFor(analysis, "((a:0.1,b:0.1):0.25,c:0.1,d:0.1)");
  Lk(*tree);
  // Edge 0 is the one internal edge, with length 0.25. The four tip edges must not be listed.
  tree->edges[0].bip_score = 7;
  tree->edges[0].alrt_statistic = 1.5;
  tree->edges[0].alrt_support = 0.5;
  testing::internal::CaptureStdout();
  JF(*tree);
  const double first = tree->log_site_lk[0];
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            common::Format("\n\nSITES LKS:\n%f\n%f\n%f\n\n\nsum=%f\n\n  7 1.500000 0.500000 "
                           "0.250000\n",
                           first, first, tree->log_site_lk[1], tree->c_lnL));
}

}  // namespace
}  // namespace sorrel

/*
 * Checks the diversity counts and their printed form on a small tree, and the weighting in
 * KH_Test. The expected numbers can be worked out by hand from the four sequences.
 */
#include "sorrel/toolbox/likelihood/site_diversity.hpp"

#include <gtest/gtest.h>

#include "sorrel/testing/simulated_data.hpp"

namespace sorrel {
namespace {

TEST(SiteDiversityTest, CountsTheStatesOnBothSides) {
  // Two sites with A A C G, one that is constant and one with an ambiguous character.
  Analysis analysis =
      MakeAnalysis({{"a", "AATA", {}}, {"b", "AATR", {}}, {"c", "CCTA", {}}, {"d", "GGTA", {}}});
  const auto tree = TreeFor(analysis, "((a:1,b:1):1,c:1,d:1)");
  Site_Diversity(*tree);

  const Phylo_Edge& inner = tree->edges[0];  // from c and d to a and b
  // The tips c and d differ at the first two sites and agree at the last two.
  EXPECT_EQ(inner.div_left, (std::vector<int>{2, 2, 0, 0}));
  // The tips a and b differ only at the last site, where R stands for A or G.
  EXPECT_EQ(inner.div_rght, (std::vector<int>{3, 1, 0, 0}));
  const Phylo_Edge& ofC = *tree->nodes[2].b[0];
  // Behind this side are a, b and d, which agree only at the T.
  EXPECT_EQ(ofC.div_left, (std::vector<int>{1, 3, 0, 0}));
  EXPECT_EQ(ofC.div_rght, (std::vector<int>{4, 0, 0, 0}));

  testing::internal::CaptureStdout();
  Print_Diversity_Header(stdout);
  Print_Diversity(stdout, *tree);
  // Printing starts with the edge of tip a, so its side 0 covers b, c and d.
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "edge side diversity count\n"
            "   1 0  0    1\n   1 0  1    1\n   1 0  2    2\n   1 0  3    0\n"
            "   0 0  0    2\n   0 0  1    2\n   0 0  2    0\n   0 0  3    0\n");
}

TEST(KHTestTest, SumsOverTheSites) {
  Compressed_Align data;
  data.wght = {3, 1};
  Phylo_Tree tree;
  tree.data = &data;
  tree.n_patterns = 2;
  const std::vector<double> a{-1.0, -5.0};
  const std::vector<double> b{-2.0, -3.0};
  // Weighted, the difference is 3 * 1 - 1 * 2 = 1; without weights it would be -1 and the answer
  // the opposite.
  EXPECT_TRUE(KH_Test(a, b, tree));
  EXPECT_FALSE(KH_Test(b, a, tree));
  EXPECT_FALSE(KH_Test(a, a, tree));
}

}  // namespace
}  // namespace sorrel

/*
 * Compares small trees whose shared edges can be counted by hand, and checks that the returned
 * number agrees with the scores left on the edges of both trees.
 */
#include "sorrel/trees/bipartitions.hpp"

#include <string>

#include <gtest/gtest.h>

#include "sorrel/trees/newick_reader.hpp"

namespace sorrel {
namespace {

struct ComparisonCase {
  std::string name, other;
  int shared;
};
class CompareBipTest : public testing::TestWithParam<ComparisonCase> {};

TEST_P(CompareBipTest, CountsTheEdgesThatBothTreesHave) {
  const auto tree = Read_Tree("((a,b),(c,d),(e,f))");
  const auto other = Read_Tree(GetParam().other);
  EXPECT_EQ(Compare_Bip(*tree, *other), GetParam().shared);
  int shared = 0;
  int sharedInOther = 0;
  // Six tips make nine edges, three of them internal.
  for (int edge = 0; edge < 9; ++edge) {
    if (tree->edges[edge].rght->is_tip) {
      EXPECT_EQ(tree->edges[edge].bip_score, 0);
    }
    shared += tree->edges[edge].bip_score;
    sharedInOther += other->edges[edge].bip_score;
  }
  EXPECT_EQ(shared, GetParam().shared);
  EXPECT_EQ(sharedInOther, GetParam().shared);
}
// The first case shares only the edges that cut off c,d and e,f; its third internal edge has b, c
// and d on one side.
INSTANTIATE_TEST_SUITE_P(Trees, CompareBipTest,
                         testing::Values(ComparisonCase{"Same", "((f,e),a,(b,(d,c)))", 2},
                                         ComparisonCase{"OtherOrder", "((d,c),(f,e),(b,a))", 3},
                                         ComparisonCase{"Nothing", "((a,c),(b,e),(d,f))", 0}),
                         [](const auto& test) { return test.param.name; });

TEST(CompareBipOptionsTest, CanLeaveTipsAndShortEdgesOut) {
  const auto tree = Read_Tree("((a:1,x:1):1,(b:1,c:1):1,(d:1,e:1):0.1)");
  const auto other = Read_Tree("((a:1,b:1):1,c:1,(d:1,e:1):1)");
  tree->nodes[1].common_tip = false;
  // Without x, the edge above a and x has a single common tip behind it. Only the edge to d and e
  // is shared, and its length of 0.1 fails the limit of 0.5 below.
  EXPECT_EQ(Compare_Bip(*tree, *other), 1);
  EXPECT_EQ(Compare_Bip(*tree, *other, 0.5), 0);
}

}  // namespace
}  // namespace sorrel

/*
 * Tests the split and tip functions mostly on one tree of three pairs, whose tips a to f have the
 * numbers 0 to 5 and whose central node is 6. The edges to the pairs have the lengths 1, 0.2 and
 * 0.3, so that a limit can separate them.
 */
#include "sorrel/toolbox/trees/bipartition_search.hpp"

#include <gtest/gtest.h>

#include "sorrel/trees/newick_reader.hpp"

namespace sorrel {
namespace {

class BipartitionSearchTest : public testing::Test {
 protected:
  const std::unique_ptr<Phylo_Tree> tree = Read_Tree("((a:1,b:1):1,(c:1,d:1):0.2,(e:1,f:1):0.3)");
};

TEST_F(BipartitionSearchTest, ListsTheTipsBehindEverySlot) {
  const auto lists = Get_List_Of_Reachable_Tips(*tree);
  for (const Phylo_Edge& edge : tree->edges) {
    const TipSet& there = lists[edge.left->num][edge.dir_at_left];
    const TipSet& back = lists[edge.rght->num][edge.dir_at_rght];
    EXPECT_EQ(there.Count() + back.Count(), 6);
    EXPECT_EQ(Compare_List_Of_Reachable_Tips(there, back), 0);
    EXPECT_EQ(there.Has(edge.rght->num) && there.Count() == 1, edge.rght->is_tip);
  }
  const Phylo_Node& top = tree->nodes[6];
  EXPECT_TRUE(lists[6][1].Has(2) && lists[6][1].Has(3));
  // Slot 0 of these neighbours leads back to node 6. From the pair c, d one sees none of its own
  // tips, but from a, b both of them.
  EXPECT_EQ(Compare_List_Of_Reachable_Tips(lists[6][1], lists[top.v[1]->num][0]), 0);
  EXPECT_EQ(Compare_List_Of_Reachable_Tips(lists[6][1], lists[top.v[0]->num][0]), 2);
}

TEST_F(BipartitionSearchTest, PutsOuterEdgesFirst) {
  std::vector<Phylo_Edge*> edges{tree->nodes[6].b[0], tree->nodes[3].b[0], tree->nodes[6].b[2]};
  Sort_Edges_Depth(*tree, edges);
  // The edge of tip d weighs 1 * 5 = 5 and moves ahead of the two that weigh 2 * 4 = 8.
  EXPECT_EQ(edges[0], tree->nodes[3].b[0]);
}

TEST_F(BipartitionSearchTest, ComparesLongEdgesOnly) {
  const auto other = Read_Tree("((b:1,a:1):1,(c:1,e:1):1,(d:1,f:1):1)");
  testing::internal::CaptureStdout();
  // The edge to c, d is too short at 0.2, which leaves 2 edges against 3. Only the split of a, b
  // is shared, hence 1 - 1/2.
  EXPECT_EQ(Compare_Bip_On_Existing_Edges(0.25, *tree, *other), 0.5);
  EXPECT_EQ(Compare_Bip_On_Existing_Edges(2.0, *tree, *other), 0.0);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "\n. rf= 1.000000 n_edges1=2 n_edges2=3\n. rf= 0.000000 n_edges1=0 n_edges2=0");
  // The second call found no edge above 2.0, so the score counts the first call alone.
  EXPECT_EQ(tree->nodes[6].b[0]->bip_score, 1);
}

TEST_F(BipartitionSearchTest, FindsASideByItsNames) {
  EXPECT_EQ(Find_Bipartition(std::vector<std::string>{"c", "d"}, *tree), 1);
  // These four are the far side of the edge to e, f.
  EXPECT_EQ(Find_Bipartition(std::vector<std::string>{"a", "b", "c", "d"}, *tree), 1);
  EXPECT_EQ(Find_Bipartition(std::vector<std::string>{"b", "c"}, *tree), 0);
  EXPECT_EQ(Find_Bipartition(std::vector<std::string>{"c", "d", "z"}, *tree), 0);
}

TEST_F(BipartitionSearchTest, MarksTheTipsOfBothTrees) {
  const auto other = Read_Tree("((f,a),b,(c,z))");
  Find_Common_Tips(*tree, *other);
  std::string common;
  for (const Phylo_Tree* const each : {tree.get(), other.get()}) {
    for (int tip = 0; tip < each->n_taxa; ++tip) {
      if (each->nodes[tip].common_tip) common += each->nodes[tip].name;
    }
  }
  // Each tree lists its tips in its own order: a, b, c, f in the first and f, a, b, c in the
  // second.
  EXPECT_EQ(common, "abcffabc");
}

TEST(BinaryDecompositionTest, GivesTheDigits) {
  // The filling of 9 would show any digit left unwritten.
  std::vector<int> bits(5, 9);
  Binary_Decomposition(19, bits);
  EXPECT_EQ(bits, (std::vector<int>{1, 1, 0, 0, 1}));
}

}  // namespace
}  // namespace sorrel

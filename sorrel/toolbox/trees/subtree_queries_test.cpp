/*
 * Tries the subtree functions on one small tree whose branch lengths are all different, so that a
 * length is enough to tell which edge was found. The expected values can be read off the tree's
 * text.
 */
#include "sorrel/toolbox/trees/subtree_queries.hpp"

#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"
#include "sorrel/toolbox/trees/polytomies.hpp"
#include "sorrel/toolbox/trees/target_lists.hpp"
#include "sorrel/toolbox/trees/tree_distances.hpp"
#include "sorrel/trees/newick_reader.hpp"

namespace sorrel {
namespace {

// Nodes 0 to 5 are a to f; node 6 is the top, 7 joins a, b and 8, which joins c and d.
class SubtreeTest : public testing::Test {
 protected:
  const std::unique_ptr<Phylo_Tree> tree = Read_Tree("((a:1,(b:2,(c:3,d:4):5):6):7,e:8,f:9)");
  Phylo_Node* const top = &tree->nodes[6];
  Phylo_Node* const inner = top->v[0];
  Phylo_Node* const deep = inner->v[2];
};

// Turns edges into their lengths, which name them in this tree: 7 is the edge between `top` and
// `inner`.
std::vector<double> LengthsOf(const std::vector<Phylo_Edge*>& edges) {
  std::vector<double> lengths;
  for (const Phylo_Edge* const edge : edges) lengths.push_back(edge->len);
  return lengths;
}

TEST_F(SubtreeTest, IsSearched) {
  EXPECT_EQ(Get_Subtree_Size(top, inner), 4);
  // Seen from `inner`, what lies behind `top` is e and f.
  EXPECT_EQ(Get_Subtree_Size(inner, top), 2);
  EXPECT_TRUE(Found_In_Subtree(top, inner, deep));
  EXPECT_FALSE(Found_In_Subtree(inner, top, deep));
  // Tip a does lie behind `inner`, but tips are excluded from this search.
  EXPECT_FALSE(Found_In_Subtree(top, inner, &tree->nodes[0]));

  int there = -1;
  int back = -1;
  Find_Mutual_Direction(top, deep, there, back);
  EXPECT_EQ(top->v[there], inner);
  EXPECT_EQ(deep->v[back], inner);
  Find_Mutual_Direction(&tree->nodes[4], deep, there, back);
  // Node 4 is the tip e, whose one neighbour is in slot 0.
  EXPECT_EQ(there, 0);
  // No slot has this number, so it shows that equal nodes leave the variable alone.
  there = 7;
  Find_Mutual_Direction(top, top, there, back);
  EXPECT_EQ(there, 7);
}

TEST_F(SubtreeTest, ListsItsEdges) {
  std::vector<Phylo_Edge*> edges;
  Get_List_Of_Target_Edges(top, inner, edges);
  // Each edge comes before those behind it: 7 leads to 1 and 6, then 6 leads to 2 and 5, and 5 to
  // 3 and 4.
  EXPECT_EQ(LengthsOf(edges), (std::vector<double>{7, 1, 6, 2, 5, 3, 4}));

  std::vector<Phylo_Edge*> again;
  std::vector<Phylo_Node*> nearEnds;
  Get_List_Of_Adjacent_Targets(top, inner, nearEnds, again);
  EXPECT_EQ(again, edges);
  EXPECT_EQ(nearEnds[0], top);
  // Entry 2 is the edge of length 6, which starts at `inner`; entry 3, of length 2, starts at
  // `deep`.
  EXPECT_EQ(nearEnds[2], inner);
  EXPECT_EQ(nearEnds[3], deep);
}

TEST_F(SubtreeTest, KnowsHowFarItsEdgesAre) {
  Phylo_Edge* const start = top->b[0];
  Get_Dist_Btw_Edges(top, inner, *tree);
  EXPECT_EQ(inner->b[2]->topo_dist, 1);
  EXPECT_EQ(deep->v[2]->b[1]->topo_dist, 3);
  // The way to c runs over 6, 5 and 3, half of each counted, which makes 7. The starting edge's
  // own length isn't part of it.
  EXPECT_EQ(deep->v[2]->b[1]->dist_btw_edges, (6 + 5 + 3) / 2.0);

  // Given in the order 2, 0, 1 of their `topo_dist`.
  std::vector<Phylo_Edge*> edges{deep->b[1], start, inner->b[1]};
  Sort_List_Of_Adjacent_Targets(edges);
  EXPECT_EQ(edges, (std::vector<Phylo_Edge*>{start, inner->b[1], deep->b[1]}));
}

TEST_F(SubtreeTest, CanBePartOfAPolytomy) {
  // Of the internal edges, those of length 5 and 6 fall below 6.5 and the one of length 7 doesn't.
  for (Phylo_Edge& edge : tree->edges) Detect_Polytomies(&edge, 6.5);
  EXPECT_EQ(inner->b[2]->len, 0.0);
  EXPECT_EQ(inner->b[1]->len, 1.0);  // an edge to a tip stays
  std::vector<Phylo_Node*> nodes;
  Get_List_Of_Nodes_In_Polytomy(top, inner, nodes);
  std::string names;
  for (const Phylo_Node* const node : nodes) names += node->name;
  // The two edges without a length join `inner`, `deep` and the node above c and d, so the four
  // tips hang from one polytomy.
  EXPECT_EQ(names, "abcd");
}

TEST_F(SubtreeTest, HasEdgesThatMeet) {
  EXPECT_EQ(Common_Nodes_Btw_Two_Edges(top->b[0], inner->b[1]), inner);
  testing::internal::CaptureStdout();
  // The edge to e and the edge to a have no end in common. The end of the run arrives here as an
  // exception.
  EXPECT_THROW(Common_Nodes_Btw_Two_Edges(top->b[1], inner->b[1]), RunEnd);
  EXPECT_EQ(testing::internal::GetCapturedStdout().find(
                "\n. First edge = 7 (6 4); Second edge = 1 (7 0)\n"),
            0U);
  tree->edges[3].labels = {"x", "here"};
  EXPECT_EQ(Find_Edge_With_Label("here", *tree), &tree->edges[3]);
  // A beginning of a label doesn't count as a match.
  EXPECT_EQ(Find_Edge_With_Label("her", *tree), nullptr);
}

}  // namespace
}  // namespace sorrel

/*
 * Renumbers a random tree from one of its tips, then checks that numbers, places and walk agree
 * while the tree itself stays the same. A copy made beforehand gives the splits and tip lengths to
 * compare with.
 */
#include "sorrel/toolbox/trees/renumbering.hpp"

#include <map>
#include <string>

#include <gtest/gtest.h>

#include "sorrel/base/random.hpp"
#include "sorrel/toolbox/trees/target_lists.hpp"
#include "sorrel/toolbox/trees/tree_checks.hpp"
#include "sorrel/trees/bipartitions.hpp"
#include "sorrel/trees/random_topology.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

// Keyed by name, because a tip's number changes while its name moves along with it.
std::map<std::string, double> TipLengths(const Phylo_Tree& tree) {
  std::map<std::string, double> lengths;
  for (int tip = 0; tip < tree.n_taxa; ++tip) {
    lengths[tree.nodes[tip].name] = tree.nodes[tip].b[0]->len;
  }
  return lengths;
}

TEST(RenumberingTest, FollowsAWalkAndKeepsTheTree) {
  constexpr int kTips = 12;
  SeedRandom(4);
  const std::unique_ptr<Phylo_Tree> tree = Make_Tree(kTips);
  for (Phylo_Node& node : tree->nodes) {
    if (node.is_tip) node.name = std::to_string(node.num);
    node.nbr_len = {Uni(), Uni(), Uni()};
  }
  testing::internal::CaptureStdout();
  Random_Tree(*tree);
  testing::internal::GetCapturedStdout();
  const std::unique_ptr<Phylo_Tree> before = Make_Tree(kTips);
  Copy_Tree(*tree, *before);

  const Phylo_Node* const start = &tree->nodes[5];
  int tips = 0;
  int internal = kTips;
  Reassign_Node_Nums(start, start->v[0], tips, internal, *tree);
  EXPECT_EQ(tips, kTips);
  EXPECT_EQ(internal, 2 * kTips - 2);
  // The walk set out from tip 5, so that tip took number 0.
  EXPECT_EQ(tree->nodes[0].name, "5");
  int edges = 0;
  // `start` still holds the address of place 5, which may now belong to another tip, so this walk
  // sets out from place 0.
  Reassign_Edge_Nums(&tree->nodes[0], tree->nodes[0].v[0], edges, *tree);
  EXPECT_EQ(edges, 2 * kTips - 3);

  for (int i = 0; i < 2 * kTips - 2; ++i) EXPECT_EQ(tree->nodes[i].num, i);
  std::vector<Phylo_Edge*> walk;
  Get_List_Of_Target_Edges(&tree->nodes[0], tree->nodes[0].v[0], walk);
  // The first edge has tip 0 at its `rght` end, so the count begins one below it.
  int lastTip = -1;
  for (int i = 0; i < edges; ++i) {
    EXPECT_EQ(walk[i], &tree->edges[i]);
    EXPECT_EQ(walk[i]->num, i);
    const Phylo_Node* const end = walk[i]->rght;
    if (end->is_tip) {
      EXPECT_EQ(end->num, ++lastTip);
    }
  }

  Update_Dirs(*tree);
  Check_Dirs(*tree);
  // An unrooted binary tree of 12 tips has 9 internal edges, and the two trees must agree on the
  // split of each.
  EXPECT_EQ(Compare_Bip(*tree, *before), kTips - 3);
  EXPECT_EQ(TipLengths(*tree), TipLengths(*before));
}

}  // namespace
}  // namespace sorrel

/*
 * Checks both sources of names on a tree of three tips.
 */
#include "sorrel/toolbox/trees/tip_names.hpp"

#include <gtest/gtest.h>

#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

TEST(TipNamesTest, ComeFromTheSequencesOrFromText) {
  const std::unique_ptr<Phylo_Tree> tree = Make_Tree(3);
  Compressed_Align data;
  data.seqs = {{"x", "", {}}, {"y", "", {}}, {"z", "", {}}};
  // Clearing the mark tells the two copying functions apart: the first leaves it cleared, the
  // second sets it again.
  tree->nodes[2].is_tip = false;
  Copy_Seq_Names_To_Tip_Labels(*tree, data);
  EXPECT_EQ(tree->nodes[2].name, "z");
  EXPECT_FALSE(tree->nodes[2].is_tip);
  Copy_Tax_Names_To_Tip_Labels(*tree, data);
  EXPECT_TRUE(tree->nodes[2].is_tip);

  Read_Node_Name(&tree->nodes[0], "ant#1", *tree);
  EXPECT_EQ(tree->nodes[0].name, "ant#1");
  // In this new tree edge 0 is the next edge, so its labels decide whether the text is cut at '#'.
  tree->edges[0].labels = {"1"};
  Read_Node_Name(&tree->nodes[0], "ant#1", *tree);
  EXPECT_EQ(tree->nodes[0].name, "ant");
}

}  // namespace
}  // namespace sorrel

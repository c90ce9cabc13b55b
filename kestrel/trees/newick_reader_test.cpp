/*
 * Checks which texts ResetTopology accepts, how it tells rooted from unrooted trees, and how it
 * numbers the nodes.
 */
#include "kestrel/trees/newick_reader.hpp"

#include <gmock/gmock.h>

#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {
namespace {

TEST(ResetTopologyTest, TellsRootednessFromTheBasalBranches) {
  const TreePtr tree = AllocateTree(5);
  EXPECT_EQ(ResetTopology(*tree, "((3:1e-05,1:0.25):0.1,(2:1,4:1):2.00E+00,5:0.1);"), NO_ERROR);
  EXPECT_EQ(TextOf(*tree), "((3,1),(2,4),5)");
  EXPECT_FALSE(tree->isRooted);
  EXPECT_EQ(tree->nNodes, 8);
  EXPECT_EQ(tree->nIntNodes, 3);

  // Reuses the tree, which must lose its unrooted state. The outermost clade gets index 3, right
  // after the tips, and the added root 5.
  EXPECT_EQ(ResetTopology(*tree, "((2,1),3)"), NO_ERROR);
  EXPECT_EQ(TextOf(*tree), "((2,1),3)");
  EXPECT_TRUE(tree->isRooted);
  EXPECT_EQ(tree->nNodes, 6);
  EXPECT_EQ(tree->root->index, 5);
  EXPECT_EQ(tree->root->left->index, 3);
}

TEST(ResetTopologyTest, RefusesWhatIsNoTree) {
  const TreePtr tree = AllocateTree(4);
  // The last two are well formed, but each needs 10 nodes, more than this tree has.
  for (const char* text :
       {"", "1", "(1,2", "((1),2,3)", "(1,2,(3,4))", "(1,2,3,4)", "((1,2,3),4)", "(1,1)", "(1,3)",
        "(0,1)", "(1,)", "(1(2,3),4)", "(a,b)", "(((1,2),3),(4,5))", "((1,2),((3,4),5),6)"}) {
    EXPECT_EQ(ResetTopology(*tree, text), ERROR) << text;
  }
}

}  // namespace
}  // namespace kestrel

/*
 * Tests tree operations on small trees read from text, mostly by writing them back as text. Taxa
 * count from 1 in the text but from 0 as indices, and interior nodes take the indices after the
 * tips. The last tip of an unrooted tree is its root, so moving the root changes which tip is
 * written last. Refusals print a message, which the tests capture.
 */
#include "kestrel/trees/binary_tree.hpp"

#include <gmock/gmock.h>

#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;

std::vector<int> Indices(const std::vector<TreeNode*>& pass) {
  std::vector<int> indices;
  for (const TreeNode* node : pass) indices.push_back(node->index);
  return indices;
}

TEST(GetDownPassTest, ListsChildrenBeforeTheirAncestor) {
  const TreePtr unrooted = TreeFrom("(2,3,1)");
  // Node 3 joins the tips, and taxon 1, written last, is the root with index 0.
  EXPECT_THAT(Indices(unrooted->allDownPass), ElementsAre(1, 2, 3, 0));
  EXPECT_THAT(Indices(unrooted->intDownPass), ElementsAre(3));

  const TreePtr rooted = TreeFrom("(1,2)");
  // Node 2 is the real root and node 3 the extra one above it, which does not count as interior.
  EXPECT_THAT(Indices(rooted->allDownPass), ElementsAre(0, 1, 2, 3));
  EXPECT_THAT(Indices(rooted->intDownPass), ElementsAre(2));
}

TEST(MoveCalculationRootTest, KeepsEveryBranch) {
  const TreePtr tree = TreeFrom("((1:1,(2:2,3:3):23):123,4:4,5:5)");
  EXPECT_EQ(MoveCalculationRoot(*tree, 2), NO_ERROR);
  // The path from taxon 3 to taxon 5 is turned round, yet 3, 23, 123 and 5 still belong to the
  // same splits of the taxa.
  EXPECT_EQ(TextOf(*tree, Lengths::kShown), "(2:2,(1:1,(5:5,4:4):123):23,3:3)");
  EXPECT_EQ(tree->root->length, 0.0);
  EXPECT_EQ(MoveCalculationRoot(*tree, 4), NO_ERROR);
  EXPECT_EQ(TextOf(*tree, Lengths::kShown), "((1:1,(2:2,3:3):23):123,4:4,5:5)");
}

TEST(MoveCalculationRootTest, RefusesWhatIsNoTipOfAnUnrootedTree) {
  const TreePtr tree = TreeFrom("((1,2),3,4)");
  testing::internal::CaptureStdout();
  EXPECT_EQ(MoveCalculationRoot(*tree, -1), ERROR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "   Problem moving calculation root\n");
  testing::internal::CaptureStdout();
  // Four tips have indices 0 to 3, so 4 is an interior node.
  EXPECT_EQ(MoveCalculationRoot(*tree, 4), ERROR);
  EXPECT_EQ(MoveCalculationRoot(*TreeFrom("((1,2),(3,4))"), 1), ERROR);
  testing::internal::GetCapturedStdout();
  EXPECT_EQ(TextOf(*tree), "((1,2),3,4)");
}

TEST(BranchLengthsTest, LeaveOutTheRoots) {
  // All five lengths count here, as the 5 lies between the root tip and its neighbour. The rooted
  // tree sums 1 + 2 + 3 + 4.
  const TreePtr unrooted = TreeFrom("((1:1,2:2):3,3:4,4:5)");
  EXPECT_EQ(TreeLen(*unrooted), 15.0);
  const TreePtr rooted = TreeFrom("((1:1,2:2):3,3:4)");
  EXPECT_EQ(TreeLen(*rooted), 10.0);
  InitBrlens(*unrooted, 0.5);
  EXPECT_EQ(TextOf(*unrooted, Lengths::kShown), "((1:0.5,2:0.5):0.5,3:0.5,4:0.5)");
  InitBrlens(*rooted, 0.5);
  // Four branches of 0.5; the real root has none.
  EXPECT_EQ(TreeLen(*rooted), 2.0);
  EXPECT_EQ(rooted->root->left->length, 0.0);
}

TEST(CopyTreeNodesTest, KeepsLinksAndPlace) {
  const TreePtr from = TreeFrom("((1:1,2:2):3,3:4,4:5)");
  const TreePtr to = TreeFrom("((1,3),2,4)");
  BitsLong fromBits = 5;
  BitsLong toBits = 0;
  // Each node gets a word of its own, which shows that the bits are copied and not the span.
  from->nodes[4].split = {&fromBits, 1};
  to->nodes[4].split = {&toBits, 1};
  from->nodes[4].isLocked = YES;
  CopyTreeNodes(to->nodes[4], from->nodes[4]);
  EXPECT_TRUE(to->nodes[4].isLocked);
  EXPECT_EQ(to->nodes[4].length, 3.0);
  EXPECT_EQ(toBits, 5U);
  // The text depends on the links, so node 4 still joins taxa 1 and 3 and not 1 and 2.
  EXPECT_EQ(TextOf(*to), "((1,3),2,4)");

  ResetTreeNode(to->nodes[4]);
  EXPECT_FALSE(to->nodes[4].isLocked);
  EXPECT_EQ(to->nodes[4].age, -1.0);
  EXPECT_EQ(to->nodes[4].memIndex, 4);
  EXPECT_EQ(TextOf(*to), "((1,3),2,4)");
}

TEST(MarkTest, ReachesTheSubtreeOnly) {
  const TreePtr tree = TreeFrom("((1,2),(3,4),5)");
  const auto marked = [&tree] {
    std::vector<int> indices;
    for (const TreeNode& node : tree->nodes) {
      if (node.marked) indices.push_back(node.index);
    }
    return indices;
  };
  Mark(tree->root);
  EXPECT_EQ(marked().size(), 8U);
  // This is node 5 with tips 0 and 1 below it, so three of the eight marks go.
  Unmark(tree->root->left->left);
  EXPECT_THAT(marked(), ElementsAre(2, 3, 4, 6, 7));
  EXPECT_EQ(NrSubTreeLevels(tree->root->left), 2);
}

}  // namespace
}  // namespace kestrel

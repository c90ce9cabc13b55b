/*
 * Checks the conversions on small trees written as text, by the text, lengths and depths that come
 * out. Taxa count from 1 in the text and from 0 as indices, so an outgroup of 1 is tip 2. With
 * four taxa the interior nodes start at 4, and the extra root of a rooted tree is 7. Several
 * sources differ from their target in root or node order on purpose, to show what the match goes
 * by.
 */
#include "kestrel/trees/tree_conversions.hpp"

#include <gmock/gmock.h>

#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/testing/constraints_test.hpp"
#include "kestrel/trees/testing/poly_tree_text.hpp"
#include "kestrel/trees/testing/tree_text.hpp"
#include "kestrel/trees/tree_constraints.hpp"

namespace kestrel {
namespace {

class TreeConversionsTest : public ConstraintsTest {
 protected:
  TreeConversionsTest() { DefineTaxa(4); }
};

TEST_F(TreeConversionsTest, UserTreesBecomeBinaryTreesOfTheirKind) {
  const TreePtr unrooted = AllocateFixedTree(4, NO);
  localTaxa.localOutGroup = 1;
  EXPECT_EQ(CopyToTreeFromPolyTree(*unrooted, *PolyTreeFrom("((1:1,2:2):3,(3:3,4:4):5)")),
            NO_ERROR);
  // The source loses its root, so the branches of 3 and 5 beside it become one of 8, and tip 2
  // becomes the root.
  EXPECT_EQ(TextOf(*unrooted, Lengths::kShown), "(1:1,(3:3,4:4):8,2:2)");
  EXPECT_EQ(unrooted->nodes[1].label, "2");
  // The length 2 of the root tip is kept at the node below it, though the text shows it beside the
  // tip.
  EXPECT_EQ(unrooted->nodes[1].length, 0.0);

  const TreePtr rooted = AllocateFixedTree(4, YES);
  const PolyTreePtr poly = PolyTreeFrom("((1:1,2:1):3,(3:2,4:2):2)");
  poly->root->left->isLocked = YES;
  poly->root->left->lockId = 3;
  // Splits that exist before the copy have to be refilled by it, which the last check relies on.
  AllocateTreePartitions(*rooted);
  EXPECT_EQ(CopyToTreeFromPolyTree(*rooted, *poly), NO_ERROR);
  EXPECT_EQ(TextOf(*rooted, Lengths::kShown), "((1:1,2:1):3,(3:2,4:2):2)");
  EXPECT_EQ(rooted->root->index, 7);
  // The way up from tip 1 is 1 + 3, and from tip 3 it is 2 + 2.
  EXPECT_EQ(rooted->root->left->nodeDepth, 4.0);
  EXPECT_EQ(rooted->nodes[5].nodeDepth, 2.0);
  EXPECT_EQ(rooted->nodes[4].lockId, 3);
  EXPECT_EQ(rooted->nodes[4].split[0], 3U);
}

TEST_F(TreeConversionsTest, RefusesUserTreesThatDontFit) {
  testing::internal::CaptureStdout();
  // Three children at the base make the source unrooted.
  EXPECT_EQ(CopyToTreeFromPolyTree(*AllocateFixedTree(4, YES), *PolyTreeFrom("((1,2),3,4)")),
            ERROR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   Fail to copy trees due to difference in rootedness of source and destination. \n");
  testing::internal::CaptureStdout();
  // The first source has three tips and so 5 nodes instead of 7. The second has four tips but a
  // polytomy, and so 6.
  EXPECT_EQ(CopyToTreeFromPolyTree(*AllocateFixedTree(4, YES), *PolyTreeFrom("((1,2),3)")), ERROR);
  EXPECT_EQ(CopyToTreeFromPolyTree(*AllocateFixedTree(4, YES), *PolyTreeFrom("(1,(2,3,4))")),
            ERROR);
  testing::internal::GetCapturedStdout();
}

TEST_F(TreeConversionsTest, SpeciesTreesBearTheNamesOfTheCurrentSpecies) {
  taxa.speciesNameSets = {{{"1", "2", "3", "4"}}, {{"ape", "bee", "cat"}}};
  // Makes the second set current, so a name from the first would show a wrong lookup.
  taxa.speciespartitionNum = 1;
  taxa.numSpecies = 3;
  const TreePtr tree = AllocateFixedTree(3, YES);
  CopyToSpeciesTreeFromPolyTree(*tree, *PolyTreeFrom("((3:1,2:1):1,1:2)"));
  EXPECT_EQ(TextOf(*tree, Lengths::kShown), "((3:1,2:1):1,1:2)");
  EXPECT_EQ(tree->nodes[2].label, "cat");
  EXPECT_EQ(tree->root->left->nodeDepth, 2.0);
}

TEST_F(TreeConversionsTest, CopiesPutNodesAtTheirIndex) {
  const TreePtr from = TreeFrom("((1:1,2:2):3,3:4,4:5)");
  from->name = "mcmc.tree_1";
  from->constraintFlags = {YES};
  AllocateTreePartitions(*from);
  // Gives the node of (1,2) the index 5 and the top node the index 4. Place and index now differ
  // in the source, and the copy must go by the index.
  std::swap(from->nodes[4].index, from->nodes[5].index);
  const TreePtr to = AllocateTree(4);
  CopyToTreeFromTree(*to, *from);
  EXPECT_EQ(TextOf(*to, Lengths::kShown), "((1:1,2:2):3,3:4,4:5)");
  EXPECT_EQ(to->root->left, &to->nodes[4]);
  EXPECT_EQ(to->nodes[5].split[0], 3U);
  EXPECT_EQ(to->name, "mcmc.tree_1");
  EXPECT_EQ(to->nNodes, 6);
  EXPECT_EQ(to->constraintFlags, from->constraintFlags);
}

TEST_F(TreeConversionsTest, TopologiesChangeWithoutTheirValues) {
  const TreePtr to = TreeFrom("((1:1,2:2):3,3:4,4:5)");
  // The root moves from tip 4 to tip 2, while tip 1 keeps its length.
  ResetTopologyFromTree(*to, *TreeFrom("(4,(3,1),2)"));
  EXPECT_EQ(TextOf(*to), "(4,(3,1),2)");
  EXPECT_EQ(to->nodes[0].length, 1.0);

  localTaxa.localOutGroup = 2;
  // Tip 3 is the outgroup and a child of the base, so it can become the root; the other two
  // children keep their order.
  EXPECT_EQ(ResetTopologyFromPolyTree(*to, *PolyTreeFrom("(3,(2,4),1)")), NO_ERROR);
  EXPECT_EQ(TextOf(*to), "((2,4),1,3)");
  EXPECT_EQ(to->nodes[0].length, 1.0);
  // Here tip 3 sits inside a clade, which leaves three children for the top node. The next source
  // is rooted and the target isn't.
  EXPECT_EQ(ResetTopologyFromPolyTree(*to, *PolyTreeFrom("((3,2),4,1)")), ERROR);
  EXPECT_EQ(ResetTopologyFromPolyTree(*to, *PolyTreeFrom("((1,2),(3,4))")), ERROR);

  const TreePtr rooted = AllocateFixedTree(4, YES);
  EXPECT_EQ(ResetTopologyFromPolyTree(*rooted, *PolyTreeFrom("((1,4),(3,2))")), NO_ERROR);
  EXPECT_EQ(TextOf(*rooted), "((1,4),(3,2))");
}

TEST_F(TreeConversionsTest, BranchLengthsFollowTheSplits) {
  const TreePtr to = TreeFrom("((1,2),3,4)");
  // The source hangs from tip 2 and the target from tip 4. The branch above (3,4) there is the one
  // above (1,2) here, so the 3 belongs to it.
  EXPECT_EQ(ResetBrlensFromTree(*to, *TreeFrom("(1:1,(3:4,4:5):3,2:2)")), NO_ERROR);
  EXPECT_EQ(TextOf(*to, Lengths::kShown), "((1:1,2:2):3,3:4,4:5)");
  // {1,3} isn't a split of the target. The refusal has to come before a length is written, so the
  // text stays the same.
  EXPECT_EQ(ResetBrlensFromTree(*to, *TreeFrom("((1:9,3:9):9,2:9,4:9)")), ERROR);
  EXPECT_EQ(TextOf(*to, Lengths::kShown), "((1:1,2:2):3,3:4,4:5)");

  const TreePtr rooted = TreeFrom("(3,(2,1))");
  EXPECT_EQ(ResetBrlensFromTree(*rooted, *TreeFrom("((1:1,2:1):1.5,3:2.5)")), NO_ERROR);
  EXPECT_EQ(TextOf(*rooted, Lengths::kShown), "(3:2.5,(2:1,1:1):1.5)");
  // The depth follows the new lengths: 1 + 1.5 on one side, 2.5 on the other.
  EXPECT_EQ(rooted->root->left->nodeDepth, 2.5);
}

TEST_F(TreeConversionsTest, LabelsTipsByTheirIndex) {
  const TreePtr tree = TreeFrom("((1,2),3,4)");
  EXPECT_EQ(LabelTree(*tree, localTaxa.localTaxonNames), NO_ERROR);
  // The root of an unrooted tree is a tip and gets a name; the interior node below it gets none.
  EXPECT_EQ(tree->root->label, "4");
  EXPECT_EQ(tree->nodes[0].label, "1");
  EXPECT_EQ(tree->root->left->label, "");
  testing::internal::CaptureStdout();
  // Two tips now claim index 0. It is put back before the next case, or this error would come up
  // again first.
  tree->nodes[1].index = 0;
  EXPECT_EQ(LabelTree(*tree, localTaxa.localTaxonNames), ERROR);
  tree->nodes[1].index = 1;
  // Node 4 is the interior node (1,2), and 3 is an index for tips.
  tree->nodes[4].index = 3;
  EXPECT_EQ(LabelTree(*tree, localTaxa.localTaxonNames), ERROR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   Taxon node index repeated or out of range\n"
            "   Terminal taxon index set for interior node\n");
}

}  // namespace
}  // namespace kestrel

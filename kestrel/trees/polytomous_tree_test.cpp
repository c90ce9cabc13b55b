/*
 * Checks the tree functions on small trees whose results can be worked out by hand. Tip n has
 * index n - 1 and the interior nodes are numbered after the tips in down pass order, so the tests
 * can pick a clade by its place in the nodes.
 */
#include "kestrel/trees/polytomous_tree.hpp"

#include <gmock/gmock.h>

#include "kestrel/trees/testing/poly_tree_text.hpp"

namespace kestrel {
namespace {

using testing::DoubleEq;
using testing::ElementsAre;

TEST(GetPolyDownPassTest, ListsChildrenInOrderAndTheRootLast) {
  const PolyTreePtr tree = PolyTreeFrom("((1,2,4),5,3)");
  std::string labels;
  for (const PolyNode* node : tree->allDownPass) labels += std::to_string(node->index) + " ";
  // Five tips take 0 to 4, so the clade is 5 and the root 6.
  EXPECT_EQ(labels, "0 1 3 5 4 2 6 ");
  EXPECT_THAT(tree->intDownPass, ElementsAre(&tree->nodes[5], &tree->nodes[6]));
}

TEST(CopyToPolyTreeFromPolyTreeTest, CopiesEverythingWithSeparateNodes) {
  const PolyTreePtr from = PolyTreeFrom("((1:1,2:2):3,3:4,4:5)");
  from->name = "start";
  AllocatePolyTreePartitions(*from);
  AllocatePolyTreeRelClockParams(*from, 1, 1);
  // Room for four taxa means eight nodes, hence eight values.
  from->bSets[0] = {"Igrbrlens", {1, 2, 3, 4, 5, 6, 7, 8}};
  from->eSets[0].events[2] = {{0.5, 2.0}};
  from->popSizeSet = YES;
  from->popSize = {9, 8, 7};

  const PolyTreePtr to = AllocatePolyTree(4);
  CopyToPolyTreeFromPolyTree(*to, *from);
  // Changed after copying, to show that the copy doesn't follow its source.
  from->nodes[0].length = 99.0;
  EXPECT_EQ(TextOf(*to, Lengths::kShown), "((1:1,2:2):3,3:4,4:5)");
  EXPECT_EQ(to->name, "start");
  EXPECT_TRUE(to->hasBrlens);
  // Tips 1 and 2 are bits 0 and 1, which makes 3.
  EXPECT_EQ(to->nodes[4].split[0], 3U);
  EXPECT_EQ(to->root, &to->nodes[5]);
  EXPECT_EQ(to->bSets[0].effectiveBrLen[3], 4.0);
  EXPECT_EQ(to->eSets[0].events[2][0].rateMult, 2.0);
  EXPECT_EQ(to->popSize[2], 7.0);
}

TEST(ResetPolyTreeTest, MakesRoomForAnotherTree) {
  const PolyTreePtr tree = PolyTreeFrom("((1:1,2:2):3,3:4)");
  AllocatePolyTreePartitions(*tree);
  AllocatePolyTreeRelClockParams(*tree, 1, 1);
  ResetPolyTree(*tree);
  EXPECT_EQ(tree->root, nullptr);
  EXPECT_FALSE(tree->isRooted);
  EXPECT_EQ(tree->nBSets() + tree->nESets(), 0);
  EXPECT_EQ(tree->nodes[3].left, nullptr);
  EXPECT_EQ(tree->nodes[3].memIndex, 3);
  // The split space survives the reset, but without any tips in it.
  EXPECT_THAT(tree->nodes[4].split, ElementsAre(0U));
}

TEST(PolyTreePartitionsTest, SpanSeveralWords) {
  // Nests the tips like ((1,2),3) up to 40. The root's left child then has tips 1 to 39, and its
  // sibling is tip 40 with bit 39, which is bit 7 of the second word.
  std::string text = std::string(39, '(') + "1";
  for (int tip = 2; tip <= 40; ++tip) text += "," + std::to_string(tip) + ")";
  const PolyTreePtr tree = PolyTreeFrom(text);
  AllocatePolyTreePartitions(*tree);
  EXPECT_THAT(tree->root->split, ElementsAre(0xFFFFFFFF, 0xFF));
  EXPECT_THAT(tree->root->left->split, ElementsAre(0xFFFFFFFF, 0x7F));
  EXPECT_THAT(tree->root->left->sib->split, ElementsAre(0, 0x80));
}

TEST(GetPolyDepthsTest, MeasuresFromTheDeepestTip) {
  const PolyTreePtr tree = PolyTreeFrom("((1:1,2:2):3,3:4)");
  GetPolyDepths(*tree);
  // The tips lie 3 + 1 = 4, 3 + 2 = 5 and 4 from the root, and the largest distance becomes its
  // depth.
  EXPECT_EQ(tree->root->depth, 5.0);
  EXPECT_EQ(tree->nodes[0].depth, 1.0);
  EXPECT_EQ(tree->nodes[1].depth, 0.0);
  EXPECT_EQ(tree->nodes[2].depth, 1.0);
  tree->clockRate = 0.5;
  GetPolyAges(*tree);
  EXPECT_EQ(tree->root->age, 10.0);
}

TEST(GetPolyDepthsTest, TipsOfTheSameAgeAreAtZero) {
  // In binary floating point 0.2 + 0.1 need not equal 0.3, so a tip could be left with a tiny
  // depth.
  const PolyTreePtr tree = PolyTreeFrom("((1:0.1,2:0.1):0.2,3:0.3)");
  GetPolyDepths(*tree);
  for (int tip = 0; tip < 3; ++tip) EXPECT_EQ(tree->nodes[tip].depth, 0.0) << tip + 1;
}

TEST(RelaxedBranchTest, JoinedBranchesKeepTheirEventsInPlace) {
  const PolyTreePtr tree = PolyTreeFrom("((1:1,2:2):3,3:4)");
  AllocatePolyTreeRelClockParams(*tree, 1, 1);
  tree->bSets[0].effectiveBrLen = {10, 20, 30, 40, 50, 60};
  std::vector<BranchEvents>& events = tree->eSets[0].events;
  events[0] = {{0.5, 2.0}};
  events[3] = {{0.2, 3.0}};
  AppendRelaxedBranch(tree->nodes[3], tree->nodes[0], *tree);
  EXPECT_EQ(tree->bSets[0].effectiveBrLen[0], 50.0);
  EXPECT_TRUE(events[3].empty());
  ASSERT_EQ(events[0].size(), 2U);
  // The joined branch is 4 long. The first event stays 0.5 from the tip; the second lies 0.2 * 3 =
  // 0.6 above the lower branch of 1, so at 1.6 / 4 = 0.4.
  EXPECT_THAT(events[0][0].position, DoubleEq(0.5 / 4));
  EXPECT_THAT(events[0][1].position, DoubleEq((1 + 0.2 * 3) / 4));
  EXPECT_EQ(events[0][1].rateMult, 3.0);
}

}  // namespace
}  // namespace kestrel

/*
 * Checks how tip sets and constraints meet on trees of six taxa: the splits of nodes, the locks
 * and dates that constraints give them, the clades that break or settle a constraint, and the
 * walks that heed locked nodes. Constraints are numbered from 0 in the order of their definition.
 * Trees and constraints count tips from 1, while indices and bits start at 0, so tip 1 is node 0
 * and bit 0. Interior nodes follow the tips, which makes node 6 the first of them.
 */
#include "kestrel/trees/tree_constraints.hpp"

#include <gmock/gmock.h>

#include "kestrel/trees/testing/constraints_test.hpp"
#include "kestrel/trees/testing/poly_tree_text.hpp"
#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;

class TreeConstraintsTest : public ConstraintsTest {
 protected:
  TreeConstraintsTest() { DefineTaxa(6); }
};

TEST_F(TreeConstraintsTest, SplitsHoldTheTipsBelow) {
  const TreePtr tree = TreeFrom("(((2,3),4),(5,6),1)");
  AllocateTreePartitions(*tree);
  const auto split = [&tree](int index) { return tree->nodes[index].split[0]; };
  // Node 6 is (2,3), bits 1 and 2, or 0b110. Node 9 joins everything except the root tip 1 and so
  // lacks bit 0.
  EXPECT_EQ(split(1), 0b10U);
  EXPECT_EQ(split(6), 0b110U);
  EXPECT_EQ(split(9), 0b111110U);
  EXPECT_EQ(split(0), 0b1U);  // the root tip
  // Bits follow a node's index and not its place: with index 5 at place 2, node 6 holds bits 1 and
  // 5, 0b100010, once the splits are refilled.
  std::swap(tree->nodes[2].index, tree->nodes[5].index);
  ResetTreePartitions(*tree);
  EXPECT_EQ(split(6), 0b100010U);
  FreeTreePartitions(*tree);
  EXPECT_TRUE(tree->nodes[6].split.empty());

  const TreePtr rooted = TreeFrom("((1,2),3)");
  AllocateTreePartitions(*rooted);
  EXPECT_EQ(rooted->root->left->split[0], 0b111U);
  // The root of a rooted tree is an extra node above the real one, and its split stays empty.
  EXPECT_EQ(rooted->root->split[0], 0U);
}

TEST_F(TreeConstraintsTest, LocksAndDatesTheNodesOfHardConstraints) {
  Define(HARD_CONSTRAINT, {2, 3});
  Define(NEGATIVE_CONSTRAINT, {4, 5});
  Define(HARD_CONSTRAINT, {4});
  Define(HARD_CONSTRAINT, {4, 5, 6});
  constraints.nodeCalibration[3].prior = CALIB_FIXED;
  const TreePtr tree = TreeFrom("((1,(2,3)),((4,6),5))");
  Constrain(*tree);
  // A stale date on a node without a constraint has to be gone after the call.
  tree->nodes[7].isDated = YES;
  EXPECT_EQ(CheckSetConstraints(*tree), NO_ERROR);
  // Constraint 1 is negative and constraint 2 has a single tip, so two of the four lock a node: 0
  // locks (2,3), node 6, and 3 locks ((4,6),5), node 9.
  EXPECT_EQ(tree->nLockedNodes, 2);
  EXPECT_EQ(tree->nodes[6].lockId, 0);
  EXPECT_EQ(tree->nodes[9].lockId, 3);
  EXPECT_EQ(tree->nodes[9].calib, &constraints.nodeCalibration[3]);
  EXPECT_FALSE(tree->nodes[7].isDated);

  tree->constraintFlags[2] = NO;  // one that has no node
  EXPECT_EQ(CheckConstraints(*tree), NO_ERROR);
  // CheckSetConstraints let the single tip pass, but CheckConstraints looks for a lock with its id
  // and counts 0.
  tree->constraintFlags[2] = YES;
  testing::internal::CaptureStdout();
  EXPECT_EQ(CheckConstraints(*tree), ERROR);
  tree->constraintFlags[2] = NO;
  // Both ids still occur once, so the count can't reveal the swap; the tips below the locked nodes
  // have to.
  std::swap(tree->nodes[6].lockId, tree->nodes[9].lockId);
  EXPECT_EQ(CheckConstraints(*tree), ERROR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   Tree has 0 locks with id 2 identifying constraint 'c2'\n"
            "   Lock 0 is set for the wrong node [this is a bug]\n");
}

TEST_F(TreeConstraintsTest, UnrootedTreesHoldTheSideWithoutTheOutgroup) {
  localTaxa.localOutGroup = 0;
  Define(HARD_CONSTRAINT, {1, 4, 5, 6});
  Define(HARD_CONSTRAINT, {2, 3, 4, 5, 6});
  const TreePtr tree = TreeFrom("((2,3),(4,(5,6)),1)");
  Constrain(*tree);
  EXPECT_EQ(CheckSetConstraints(*tree), NO_ERROR);
  // Constraint 0 includes tip 1, the outgroup at the root, so the lock goes to the other side of
  // the branch, {2,3}. Constraint 1 lacks tip 1 and is locked as it stands, at the node below the
  // root.
  EXPECT_EQ(tree->nodes[6].lockId, 0);
  EXPECT_EQ(tree->root->left->lockId, 1);
  EXPECT_EQ(CheckConstraints(*tree), NO_ERROR);

  // No branch here parts {2,3} from the rest, so constraint 0 finds no node.
  const TreePtr broken = TreeFrom("((2,4),(3,(5,6)),1)");
  Constrain(*broken);
  testing::internal::CaptureStdout();
  EXPECT_EQ(CheckSetConstraints(*broken), ERROR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "   Tree breaks constraint 'c0'\n");
}

// What a node with these tips means for a constraint: {violated, decided}.
struct NodeCase {
  std::vector<int> tips;
  bool isViolated, isDecided;
};

TEST_F(TreeConstraintsTest, NodesBreakOrDecideConstraints) {
  const int negative = Define(NEGATIVE_CONSTRAINT, {1, 2, 3});
  const int partial = Define(PARTIAL_CONSTRAINT, {1, 2}, {4, 5});
  const auto check = [](int constraint, bool isRooted, const std::vector<NodeCase>& cases) {
    for (const NodeCase& node : cases) {
      SCOPED_TRACE(testing::Message()
                   << "c" << constraint << " " << testing::PrintToString(node.tips)
                   << (isRooted ? " rooted" : " unrooted"));
      const BitSet split = Set(node.tips);
      std::vector<int> list = {constraint};
      // The result is a position in the list and not a constraint number, hence 0 for both
      // constraints; -1 means that none is broken.
      EXPECT_EQ(ViolatedConstraint(split, list, isRooted), node.isViolated ? 0 : -1);
      // Takes a settled constraint out of the list, so an empty list means decided.
      PruneActiveConstraints(split, list, isRooted);
      EXPECT_EQ(list.empty(), node.isDecided);
    }
  };
  // {1,2,3} is the forbidden clade itself. {3,4} joins tip 3 to an outsider while 1 and 2 are
  // missing, so that clade can't arise any more; {1,2} and {5,6} leave the matter open.
  check(negative, YES,
        {{{1, 2, 3}, YES, NO}, {{1, 2}, NO, NO}, {{5, 6}, NO, NO}, {{3, 4}, NO, YES}});
  localTaxa.localOutGroup = 0;  // the other side of the branch, {4, 5, 6}, mustn't be a clade then
  check(negative, NO, {{{4, 5, 6}, YES, NO}, {{4, 5}, NO, NO}, {{3, 4}, NO, YES}});
  localTaxa.localOutGroup = 5;
  // {1,2} without 4 or 5 fulfils the constraint for good. {1,4} and {1,4,5} join tip 1 to the
  // other side before tip 2 is there, which breaks it in a rooted tree.
  check(partial, YES,
        {{{1, 2}, NO, YES},
         {{1, 3}, NO, NO},
         {{1, 4}, YES, NO},
         {{1, 4, 5}, YES, NO},
         {{4, 5}, NO, NO}});
  // Without a root, either side may be the clade: {4,5} settles the constraint, and {1,4,5}
  // doesn't break it, as {4,5} can still be a clade within.
  check(partial, NO, {{{1, 4}, YES, NO}, {{1, 4, 5}, NO, NO}, {{4, 5}, NO, YES}});
  EXPECT_EQ(ViolatedConstraint(Set({1, 4}), {}, YES), -1);
}

TEST_F(TreeConstraintsTest, PutsAllowedPartnersFirst) {
  const PolyTreePtr tree = PolyTreeFrom("(1,2,3,4,5,6)");
  AllocatePolyTreePartitions(*tree);
  const auto partnersOf = [&tree](int tip, const std::vector<int>& list) {
    std::vector<PolyNode*> candidates;
    for (int i = 0; i < 6; ++i) {
      if (i != tip - 1) candidates.push_back(&tree->nodes[i]);
    }
    // The allowed candidates have been moved to the front and the result is their number, so
    // resizing drops the others. Their order among themselves isn't checked, hence the sorting
    // below.
    candidates.resize(ConstraintAllowedSet(tree->nodes[tip - 1], candidates, list, YES));
    std::vector<int> partners;
    for (const PolyNode* node : candidates) partners.push_back(node->index + 1);
    std::ranges::sort(partners);
    return partners;
  };
  const int negative = Define(NEGATIVE_CONSTRAINT, {1, 2});
  const int partial = Define(PARTIAL_CONSTRAINT, {1, 3}, {4, 5});
  EXPECT_THAT(partnersOf(1, {negative}), ElementsAre(3, 4, 5, 6));
  // Tips 4 and 5 are out because tip 1 would meet them before tip 3.
  EXPECT_THAT(partnersOf(1, {partial}), ElementsAre(2, 3, 6));
  EXPECT_THAT(partnersOf(1, {partial, negative}), ElementsAre(3, 6));
  // Seen from tip 4, both 1 and 3 belong to the other side; the negative constraint doesn't touch
  // this tip.
  EXPECT_THAT(partnersOf(4, {partial, negative}), ElementsAre(2, 5, 6));
  EXPECT_THAT(partnersOf(6, {partial, negative}), ElementsAre(1, 2, 3, 4, 5));
}

TEST_F(TreeConstraintsTest, LockedNodesEndConstrainedSubtreesAndStartClusters) {
  const TreePtr tree = TreeFrom("(((1,2),3),((4,5),6))");
  tree->nodes[7].isLocked = YES;  // of tips 1 to 3
  // The locked node counts as one tip beside 4, 5 and 6. When the count starts at that node, its
  // lock doesn't stop it, and its own three tips come out.
  EXPECT_EQ(NumConstrainedTips(tree->root->left), 4);
  EXPECT_EQ(NumConstrainedTips(&tree->nodes[7]), 3);
  EXPECT_EQ(NumConstrainedTips(&tree->nodes[0]), 1);
  int nClusters = 0;
  ColorClusters(tree->root, nClusters);
  EXPECT_EQ(nClusters, 3);
  // The top node shares number 2 with tip 4, on the side without a lock, while tip 1 below the
  // locked node has a number of its own.
  EXPECT_EQ(tree->root->left->x, 2);
  EXPECT_EQ(tree->nodes[0].x, 3);
  EXPECT_EQ(tree->nodes[3].x, 2);
}

}  // namespace
}  // namespace kestrel

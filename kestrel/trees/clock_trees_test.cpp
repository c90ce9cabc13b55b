/*
 * Checks the conversions between lengths, depths and ages, the clock test and the walk over dated
 * subtrees, using small trees written as text. In the fixture's tree, which is 2 high, tips 1 to 4
 * are nodes 0 to 3, their parents are nodes 4 and 5, and the root is node 6. Tests that need a
 * clock rate call MakeChain, which moves that tree into the global chain state.
 */
#include "kestrel/trees/clock_trees.hpp"

#include <gmock/gmock.h>

#include "kestrel/records/model_info.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {
namespace {

using testing::DoubleEq;
using testing::ElementsAre;

// A tree with lengths whose first tip lived 1 time unit ago.
class ClockTreesTest : public testing::Test {
 protected:
  ClockTreesTest() {
    fossil_.prior = CALIB_FIXED;
    fossil_.age = 1.0;
    Date(tree_->nodes[0], fossil_);
    tree_->isClock = tree_->isCalibrated = YES;
    tree_->divisions = {0};
  }
  // The globals point to members of the fixture, such as clockRate_ and fossil_, so they are
  // emptied before those members go.
  ~ClockTreesTest() override {
    chainStates = {};
    modelSettings.clear();
  }

  // Keeps only the address, so the calibration must live as long as the node's date is used.
  static void Date(TreeNode& node, const Calibration& calibration) {
    node.isDated = YES;
    node.calib = &calibration;
  }

  // Makes the tree that of a chain whose clock rate is 0.5.
  void MakeChain() {
    chainStates.mcmcTree.Allocate(1, 1);
    chainStates.paramValues.Allocate(1, 1);
    modelSettings.resize(1);
    modelSettings[0].clockRateParam = &clockRate_;
    clockRate_.nValues = 1;
    GetParamVals(clockRate_, 0, 0)[0] = 0.5;
    brlens_.paramType = PARAM_BRLENS;
    brlens_.treeIndex = 0;
    // Must come before the move, which leaves tree_ null. After it the tree is reached through
    // GetTree.
    SetNodeDepths(*tree_);
    chainStates.mcmcTree.Row(0, 0)[0] = std::move(tree_);
  }

  Calibration fossil_;
  TreePtr tree_ = TreeFrom("((1:0.5,2:1):1,(3:1.5,4:1.5):0.5)");
  Param clockRate_, brlens_;
};

TEST_F(ClockTreesTest, StartDepthsFollowTheLevels) {
  const TreePtr tree = TreeFrom("(((1,2),3),4)");
  EXPECT_EQ(InitClockBrlens(*tree), NO_ERROR);
  EXPECT_THAT(tree->nodes[4].nodeDepth, DoubleEq(1.0 / 3.0));
  EXPECT_THAT(tree->nodes[5].nodeDepth, DoubleEq(2.0 / 3.0));
  EXPECT_EQ(tree->root->left->nodeDepth, 1.0);
  EXPECT_EQ(tree->nodes[3].length, 1.0);
  // Tips 1 and 2 and the two inner branches add 1/3 each, tip 3 adds 2/3 and tip 4 adds 1.
  EXPECT_THAT(TreeLen(*tree), DoubleEq(3.0));
}

TEST_F(ClockTreesTest, DepthsFollowTheLengths) {
  SetNodeDepths(*tree_);
  EXPECT_EQ(tree_->root->left->nodeDepth, 2.0);
  EXPECT_EQ(tree_->nodes[4].nodeDepth, 1.0);
  EXPECT_EQ(tree_->nodes[0].nodeDepth, 0.5);
  EXPECT_EQ(tree_->nodes[1].nodeDepth, 0.0);
}

TEST_F(ClockTreesTest, TreesGetAnotherHeight) {
  EXPECT_EQ(ResetRootHeight(*tree_, 3.0), NO_ERROR);
  EXPECT_EQ(tree_->root->left->nodeDepth, 3.0);
  // Going from height 2 to 3 multiplies everything by 1.5, so 0.5 becomes 0.75.
  EXPECT_EQ(tree_->nodes[0].nodeDepth, 0.75);
  EXPECT_EQ(tree_->nodes[5].length, 0.75);
  tree_->isClock = NO;
  EXPECT_EQ(ResetRootHeight(*tree_, 1.0), ERROR);
}

TEST_F(ClockTreesTest, TipsMustBeEquallyHigh) {
  SetNodeDepths(*tree_);
  EXPECT_TRUE(IsClockSatisfied(*tree_, 1e-6));
  // These tips agree, but the height is 0. In the next tree tip 3 is at distance 1 and the others
  // are at 2.
  EXPECT_FALSE(IsClockSatisfied(*TreeFrom("((1:0,2:0):0,3:0)"), 1e-6));
  EXPECT_FALSE(IsClockSatisfied(*TreeFrom("((1:1,2:1):1,3:1)"), 1e-6));
  // Puts tip 3 at 2.01 instead of 2, which is off for a tolerance of 0.001 but not for 0.1.
  tree_->nodes[2].length += 0.01;
  tree_->nodes[2].label = "Pan";
  testing::internal::CaptureStdout();
  EXPECT_FALSE(IsClockSatisfied(*tree_, 0.001));
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   Node (Pan) is not at the same depth as some other tip taking colibration into "
            "account. \n");
  EXPECT_TRUE(IsClockSatisfied(*tree_, 0.1));
}

TEST_F(ClockTreesTest, ChainsCheckTheirCalibrations) {
  MakeChain();
  EXPECT_TRUE(SetTreeNodeAges(brlens_, 0, 0));
  BinaryTree& tree = GetTree(brlens_, 0, 0);
  // The depths 0.5 and 1 are divided by the rate 0.5.
  EXPECT_EQ(tree.nodes[0].age, 1.0);
  EXPECT_EQ(tree.nodes[4].age, 2.0);
  SetDatedNodeAges(brlens_, 0, 0);
  EXPECT_EQ(tree.nodes[0].age, 1.0);
  EXPECT_EQ(tree.nodes[4].age, -1.0);

  Calibration uniform;
  uniform.prior = CALIB_UNIFORM;
  uniform.min = 2.0;
  uniform.max = 3.5;
  Date(*tree.root->left, uniform);
  testing::internal::CaptureStdout();
  // The root's age is 2 / 0.5 = 4, beyond 3.5. At the rate 1 set below, tip 1 gets age 0.5 where 1
  // is fixed.
  EXPECT_FALSE(SetTreeNodeAges(brlens_, 0, 0));
  tree.root->left->isDated = NO;
  GetParamVals(clockRate_, 0, 0)[0] = 1.0;
  EXPECT_FALSE(SetTreeNodeAges(brlens_, 0, 0));
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "Node 6 has age 4.000000 but should be in the interval (2.000000,3.500000)\n"
            "Node 0 has age 0.500000 but should be fixed to age 1.000000\n");
}

TEST_F(ClockTreesTest, DatedSubtreesEndAtDatedNodes) {
  SetNodeDepths(*tree_);
  Date(tree_->nodes[4], fossil_);
  TreeNode* root = tree_->root->left;
  EXPECT_EQ(NumDatedTips(root), 3);
  EXPECT_THAT(GetDatedNodes(root),
              ElementsAre(&tree_->nodes[4], &tree_->nodes[2], &tree_->nodes[3], &tree_->nodes[5]));
  EXPECT_THAT(GetDatedNodeDepths(root), ElementsAre(2.0, 1.0, 0.0, 0.0));
  // Node 4 ends a walk from above, but not one that starts at it.
  EXPECT_EQ(NumDatedTips(&tree_->nodes[4]), 2);
  MarkDatedSubtree(root);
  EXPECT_TRUE(root->marked);
  EXPECT_TRUE(tree_->nodes[4].marked);
  EXPECT_FALSE(tree_->nodes[0].marked);
}

}  // namespace
}  // namespace kestrel

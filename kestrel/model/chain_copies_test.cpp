/*
 * Tests the cycle of tries in ChainCopies on a hand-made state with one chain, two divisions and a
 * tree of six nodes. The fixture fills the global records directly, without any set-up of an
 * analysis. The tests begin a try, change something, and check either the values after Accept or
 * Reject or the flags that FlagChanges sets.
 */
#include "kestrel/model/chain_copies.hpp"

#include <gtest/gtest.h>

#include "kestrel/records/model_info.hpp"

namespace kestrel {
namespace {

// One chain with the unrooted tree (1,(2,3)) rooted at tip 0, a shape and lengths of a relaxed
// clock.
class ChainStateTest : public testing::Test {
 protected:
  ChainStateTest() {
    modelSettings.resize(2);
    params.resize(3);
    params[0].paramType = PARAM_SHAPE;
    params[0].nValues = 1;
    params[0].relParts = {1};
    params[1].paramType = PARAM_IGRBRANCHLENS;
    // The shape takes place 0 of the row and the six lengths places 1 to 6, hence the 7 values
    // allocated below.
    params[1].valuesAt = 1;
    params[1].nSubValues = 6;
    params[1].treeIndex = 0;
    params[2].paramType = PARAM_TOPOLOGY;
    params[2].treeIndex = 0;
    for (int i = 0; i < 3; ++i) params[i].index = i;
    chainStates.state = {0};
    chainStates.paramValues.Allocate(1, 7);
    chainStates.mcmcTree.Allocate(1, 1);
    // Both copies need their nodes and numbers, because copying finds nodes by memIndex. Only copy
    // 0 gets links, and the first Begin carries them over.
    for (int copy = 0; copy < 2; ++copy) {
      TreePtr& tree = chainStates.mcmcTree.Row(0, copy)[0];
      tree = std::make_unique<BinaryTree>();
      tree->nodes.resize(6);
      tree->divisions = {0};
      for (int i = 0; i < 6; ++i) tree->nodes[i].memIndex = tree->nodes[i].index = i;
    }
    BinaryTree& tree = GetTreeFromIndex(0, 0, 0);
    Join(tree, 4, 2, 3);
    Join(tree, 5, 1, 4);
    tree.root = &tree.nodes[0];
    tree.nodes[0].left = &tree.nodes[5];
    tree.nodes[5].anc = &tree.nodes[0];
    // Children precede their parents here, and the root tip 0 comes last.
    for (const int i : {1, 2, 3, 4, 5, 0}) tree.allDownPass.push_back(&tree.nodes[i]);
    for (const int i : {4, 5}) tree.intDownPass.push_back(&tree.nodes[i]);
  }
  ~ChainStateTest() override {
    // These records are global, so leftovers would reach the next test.
    chainStates = {};
    params.clear();
    modelSettings.clear();
  }

  static void Join(BinaryTree& tree, int node, int left, int right) {
    tree.nodes[node].left = &tree.nodes[left];
    tree.nodes[node].right = &tree.nodes[right];
    tree.nodes[left].anc = tree.nodes[right].anc = &tree.nodes[node];
  }

  // The nodes whose flag is set in the tree under proposal.
  std::vector<int> Flagged(bool TreeNode::*flag) {
    std::vector<int> flagged;
    for (const TreeNode& node : copies_->Now().Tree(params[2]).nodes) {
      if (node.*flag) flagged.push_back(node.index);
    }
    return flagged;
  }

  void Begin() {
    // Created at the first try, when the test has made its own changes to the records. Flagged
    // needs it, so Begin must come first.
    if (!copies_) copies_ = std::make_unique<ChainCopies>(0);
    copies_->Begin();
  }

  std::unique_ptr<ChainCopies> copies_;
};

TEST_F(ChainStateTest, RejectionBringsBackValuesAndTrees) {
  GetParamVals(params[0], 0, 0)[0] = 0.5;
  Begin();
  copies_->Now().Change(params[0]).values[0] = 2.0;
  copies_->Now().Edit(params[2]).nodes[4].length = 3.0;
  EXPECT_EQ(copies_->Before().Values(params[0])[0], 0.5);
  copies_->Reject();
  EXPECT_EQ(copies_->Now().Values(params[0])[0], 0.5);

  Begin();  // starts from the old values again, and keeps the new ones
  EXPECT_EQ(copies_->Now().Values(params[0])[0], 0.5);
  // The rejected length of 3 has been overwritten with the old one.
  EXPECT_EQ(copies_->Now().Tree(params[2]).nodes[4].length, 0.0);
  copies_->Now().Change(params[0]).values[0] = 4.0;
  copies_->Accept();
  Begin();
  EXPECT_EQ(copies_->Now().Values(params[0])[0], 4.0);
  // Begin has copied the accepted value, so both copies now agree.
  EXPECT_EQ(copies_->Before().Values(params[0])[0], 4.0);
}

TEST_F(ChainStateTest, CopiedTreesLinkTheirOwnNodes) {
  Begin();
  const BinaryTree& tree = copies_->Now().Tree(params[2]);
  // Copy 1 is current now and never had links of its own, so these come from the copying.
  EXPECT_EQ(tree.root, &tree.nodes[0]);
  EXPECT_EQ(tree.nodes[5].right, &tree.nodes[4]);
  EXPECT_EQ(tree.nodes[4].anc, &tree.nodes[5]);
  EXPECT_EQ(tree.intDownPass[0], &tree.nodes[4]);
}

TEST_F(ChainStateTest, FlagsBranchesThatChangedAndThePathToTheRoot) {
  Begin();
  copies_->Now().Edit(params[2]).nodes[2].length = 0.1;
  copies_->FlagChanges();
  EXPECT_EQ(Flagged(&TreeNode::updateTi), std::vector{2});
  // Tip 2 hangs on node 4 and node 4 on node 5. The tip needs only new transition probabilities,
  // the nodes above it new likelihoods.
  EXPECT_EQ(Flagged(&TreeNode::updateCl), (std::vector{4, 5}));
  EXPECT_TRUE(modelSettings[0].touched);
  EXPECT_FALSE(modelSettings[0].allTouched);
  // The tree lists division 0 alone.
  EXPECT_FALSE(modelSettings[1].touched);

  copies_->Reject();
  Begin();
  // Nothing was noted in this try, so nothing may be flagged.
  copies_->FlagChanges();
  EXPECT_FALSE(modelSettings[0].touched);
  copies_->Now().Change(params[1]).subValues[1] = 0.2;  // an effective length, no edit of the tree
  copies_->FlagChanges();
  EXPECT_EQ(Flagged(&TreeNode::updateTi), std::vector{1});
  // Tip 1 hangs directly on node 5, so node 4 is spared.
  EXPECT_EQ(Flagged(&TreeNode::updateCl), std::vector{5});
  copies_->Accept();
  EXPECT_TRUE(Flagged(&TreeNode::updateTi).empty());
}

TEST_F(ChainStateTest, FlagsRearrangedNodesButNotExchangedSides) {
  Begin();
  BinaryTree& tree = copies_->Now().Edit(params[2]);
  Join(tree, 4, 3, 2);
  copies_->FlagChanges();
  EXPECT_FALSE(modelSettings[0].touched);
  // Node 4 goes from {2, 3} to {1, 2} and node 5 from {1, 4} to {3, 4}, so both have new children.
  Join(tree, 4, 1, 2);
  Join(tree, 5, 3, 4);
  copies_->FlagChanges();
  EXPECT_EQ(Flagged(&TreeNode::updateCl), (std::vector{4, 5}));
}

TEST_F(ChainStateTest, FlagsTheDivisionsOfAModelParameter) {
  // With more than one part, even a new shape requires the rate matrices again.
  modelSettings[1].numCijkParts = 4;
  Begin();
  // No value is written: the note alone sets the flags.
  copies_->Now().Change(params[0]);
  copies_->FlagChanges();
  EXPECT_TRUE(modelSettings[1].allTouched);
  EXPECT_TRUE(modelSettings[1].cijkTouched);
  EXPECT_FALSE(modelSettings[0].touched);
}

}  // namespace
}  // namespace kestrel

/*
 * Checks the codes of small trees against values worked out by hand, then stores random trees and
 * retrieves them to see whether shape, lengths and interior indices survive. Labels in the tree
 * texts count from 1 but tips from 0, so label 4 is tip 3 in an order. The round trips share one
 * fixture, whose RandomTree supplies both the tree to store and the one to overwrite.
 */
#include "kestrel/trees/packed_trees.hpp"

#include <gmock/gmock.h>

#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/start_trees.hpp"
#include "kestrel/trees/testing/poly_tree_text.hpp"
#include "kestrel/trees/testing/tree_text.hpp"
#include "kestrel/trees/tree_comparison.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;

// The buffers must have their full size beforehand, because the store functions write through
// spans and can't make them grow.
struct Packed {
  Packed(int entries, int branches) : order(entries), brlens(branches) {}
  std::vector<int> order;
  std::vector<KesFlt> brlens;
};

TEST(PackedTreesTest, NameTheBranchOfEachTip) {
  Packed unrooted(1, 5);
  StoreUTree(*TreeFrom("((1:1,2:2):3,3:4,4:5)"), unrooted.order, unrooted.brlens);
  EXPECT_THAT(unrooted.order, ElementsAre(2));  // tip 3 sits beside tip 2
  // Tips 0, 1 and 2 come first with 1, 2 and 4. Then follow the branch made by adding tip 3, with
  // 3, and tip 3 itself, with 5.
  EXPECT_THAT(unrooted.brlens, ElementsAre(1, 2, 4, 3, 5));
  StoreUTopology(*TreeFrom("((1,4),2,3)"), unrooted.order);
  // That clade is named for its larger tip, 2, plus an offset of 4 - 2 = 2, which gives 4.
  EXPECT_THAT(unrooted.order, ElementsAre(4));  // beside the clade of tips 1 and 2

  Packed rooted(1, 4);
  StoreRTree(*TreeFrom("((1:1,2:2):3,3:4)"), rooted.order, rooted.brlens);
  // Tip 2 sits beside the clade of tips 0 and 1, whose name is 1 + 2 = 3. Its parent is the root,
  // so the 3 before the last length is the sibling's.
  EXPECT_THAT(rooted.order, ElementsAre(3));
  EXPECT_THAT(rooted.brlens, ElementsAre(1, 2, 3, 4));
  StoreRTopology(*TreeFrom("((3,1),2)"), rooted.order);
  EXPECT_THAT(rooted.order, ElementsAre(0));

  // Three tips can be joined in only one unrooted way, so the order is empty and just the lengths
  // are stored.
  Packed smallest(0, 3);
  StoreUTree(*TreeFrom("(3:3,1:1,2:2)"), smallest.order, smallest.brlens);
  EXPECT_THAT(smallest.brlens, ElementsAre(1, 2, 3));
}

TEST(PackedTreesTest, PolytomousTreesGiveTheSameCode) {
  Packed binary(3, 9);
  Packed poly(3, 9);
  // Six tips take 3 entries and 9 lengths. The base with three children is the one polytomy that
  // can be packed.
  const char* unrooted = "((2:2,(1:1,5:5):15):3,(3:3,6:6):36,4:4)";
  StoreUTree(*TreeFrom(unrooted), binary.order, binary.brlens);
  StoreUPolyTree(*PolyTreeFrom(unrooted), poly.order, poly.brlens);
  EXPECT_EQ(poly.order, binary.order);
  EXPECT_EQ(poly.brlens, binary.brlens);

  binary = poly = Packed(3, 8);
  const char* rooted = "((2:2,(1:1,5:5):15):3,(3:3,4:4):36)";
  StoreRTree(*TreeFrom(rooted), binary.order, binary.brlens);
  StoreRPolyTree(*PolyTreeFrom(rooted), poly.order, poly.brlens);
  EXPECT_EQ(poly.order, binary.order);
  EXPECT_EQ(poly.brlens, binary.brlens);
}

// Trees of all shapes, with a length of its own on every branch.
class RoundTripTest : public testing::Test {
 protected:
  static constexpr int kTips = 9;

  TreePtr RandomTree(bool isRooted) {
    TreePtr tree = AllocateFixedTree(kTips, isRooted);
    if (isRooted) {
      BuildRandomRTopology(*tree, seed_);
    } else {
      BuildRandomUTopology(*tree, seed_);
    }
    InitBrlens(*tree, 1.0);
    // Every node has a place of its own in memory, so the lengths differ and a mix-up between two
    // branches can't go unnoticed.
    for (TreeNode* node : tree->allDownPass) node->length *= 1.0 + node->memIndex;
    return tree;
  }

  Seed seed_ = 11;
};

TEST_F(RoundTripTest, TreesComeBackAsTheyWere) {
  for (int i = 0; i < 50; ++i) {
    const TreePtr unrooted = RandomTree(NO);
    Packed packed(kTips - 3, 2 * kTips - 3);
    StoreUTree(*unrooted, packed.order, packed.brlens);
    // The target already has a shape and lengths, which retrieval has to replace completely.
    TreePtr copy = RandomTree(NO);
    ASSERT_EQ(RetrieveUTree(*copy, packed.order, packed.brlens), NO_ERROR);
    EXPECT_TRUE(AreTreesSame(*copy, *unrooted));
    // Interior nodes are numbered afresh from the number of tips on, whatever their indices were
    // in the stored tree.
    EXPECT_EQ(copy->intDownPass[0]->index, kTips);

    const TreePtr rooted = RandomTree(YES);
    packed = Packed(kTips - 2, 2 * kTips - 2);
    StoreRTree(*rooted, packed.order, packed.brlens);
    copy = RandomTree(YES);
    ASSERT_EQ(RetrieveRTree(*copy, packed.order, packed.brlens), NO_ERROR);
    EXPECT_TRUE(AreTreesSame(*copy, *rooted));
    // Depths aren't stored; retrieval has to work them out from the lengths.
    EXPECT_GT(copy->root->left->nodeDepth, 0.0);
  }
}

TEST_F(RoundTripTest, InteriorNodesCanKeepTheirIndices) {
  for (int i = 0; i < 50; ++i) {
    const TreePtr tree = RandomTree(YES);
    // The swaps take the indices out of down pass order, so the test would fail if retrieval
    // renumbered the nodes.
    std::swap(tree->intDownPass[0]->index, tree->intDownPass[4]->index);
    std::swap(tree->intDownPass[2]->index, tree->root->left->index);
    Packed packed(2 * kTips - 3, 2 * kTips - 2);
    StoreRTreeWithIndices(*tree, packed.order, packed.brlens);
    const TreePtr copy = RandomTree(YES);
    ASSERT_EQ(RetrieveRTreeWithIndices(*copy, packed.order, packed.brlens), NO_ERROR);
    EXPECT_TRUE(AreTreesSame(*copy, *tree));
    const Branches copied = FindBranches(*copy, -1);
    // The trees have separate nodes, so those that split the tips in the same way are compared.
    for (const auto& [split, node] : FindBranches(*tree, -1)) {
      EXPECT_EQ(copied.at(split)->index, node->index);
    }
  }
}

TEST_F(RoundTripTest, WrongOrdersAreRefused) {
  const TreePtr tree = AllocateFixedTree(5, NO);
  // With five tips, tip 3 makes node 6 and tip 4 makes node 7. The orders name the root, a tip
  // before it is added, a node that is only just being made, and numbers outside 0 to 7.
  for (const std::vector<int>& order :
       std::vector<std::vector<int>>{{0, 1}, {3, 1}, {6, 1}, {1, 4}, {-1, 1}, {1, 8}}) {
    EXPECT_EQ(RetrieveUTopology(*tree, order), ERROR);
  }
  EXPECT_EQ(RetrieveUTopology(*tree, std::vector{1, 6}), NO_ERROR);
  const TreePtr rooted = AllocateFixedTree(3, YES);
  // Node 2 is a tip and can't join the first two; in the next order node 3 would be used twice.
  // The last one uses nodes 4 and 3 once each.
  EXPECT_EQ(RetrieveRTreeWithIndices(*rooted, std::vector{2, 4, 0}, {}), ERROR);
  EXPECT_EQ(RetrieveRTreeWithIndices(*rooted, std::vector{3, 3, 0}, {}), ERROR);
  EXPECT_EQ(RetrieveRTreeWithIndices(*rooted, std::vector{4, 3, 0}, {}), NO_ERROR);
}

TEST_F(RoundTripTest, ListsGiveTheOldestTreeFirst) {
  localTaxa.localOutGroup = 3;
  TreeList list;
  AddToTreeList(list, *TreeFrom("((1,2),3,4)"));
  AddToTreeList(list, *TreeFrom("((1,3),2,4)"));
  const TreePtr tree = AllocateFixedTree(4, NO);
  EXPECT_EQ(GetFromTreeList(list, *tree), NO_ERROR);
  EXPECT_TRUE(AreTopologiesSame(*tree, *TreeFrom("((1,2),3,4)")));
  // Retrieval roots the tree at tip 0, so this shows that the root was moved to the outgroup.
  EXPECT_EQ(tree->root->index, 3);
  EXPECT_EQ(GetFromTreeList(list, *tree), NO_ERROR);
  EXPECT_TRUE(AreTopologiesSame(*tree, *TreeFrom("((1,3),2,4)")));
  testing::internal::CaptureStdout();
  EXPECT_EQ(GetFromTreeList(list, *tree), ERROR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "   Tree list empty\n");
  // The outgroup is shared by the whole program, so it is put back for later tests.
  localTaxa = {};
}

}  // namespace
}  // namespace kestrel

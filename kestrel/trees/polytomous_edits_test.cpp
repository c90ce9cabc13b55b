/*
 * Builds trees from text, edits them and compares the text written back, so one string checks
 * shape, child order and, where shown, branch lengths. Deleted taxa and the outgroup come from the
 * globals taxa and localTaxa, which a test fills before the edit and the fixture empties
 * afterwards.
 */
#include "kestrel/trees/polytomous_edits.hpp"

#include <gmock/gmock.h>

#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/testing/poly_tree_text.hpp"

namespace kestrel {
namespace {

// Taxa that are called "1", "2" and so on, like the tips of the trees.
class PolytomousEditsTest : public testing::Test {
 protected:
  // The globals outlive a test. Without this, DefineTaxa would append its names behind those of an
  // earlier test.
  ~PolytomousEditsTest() override {
    taxa = {};
    localTaxa = {};
  }

  // Call it once per test, since names are appended. Deleted taxa are counted from 1, so taxon 1
  // has its entry at index 0.
  static void DefineTaxa(int numTaxa, const std::vector<int>& deleted) {
    taxa.numTaxa = numTaxa;
    taxa.taxaInfo.resize(numTaxa);
    for (int i = 1; i <= numTaxa; ++i) taxa.taxaNames.push_back(std::to_string(i));
    for (const int taxon : deleted) taxa.taxaInfo[taxon - 1].isDeleted = YES;
  }
};

struct PruneCase {
  std::string name, tree;
  std::vector<int> deleted;
  std::string pruned;
};
class PruneTest : public PolytomousEditsTest, public testing::WithParamInterface<PruneCase> {};

TEST_P(PruneTest, KeepsDistancesBetweenTheOthers) {
  const PolyTreePtr tree = PolyTreeFrom(GetParam().tree);
  DefineTaxa(tree->nNodes - tree->nIntNodes, GetParam().deleted);
  EXPECT_EQ(PrunePolyTree(*tree), NO_ERROR);
  EXPECT_EQ(TextOf(*tree, Lengths::kShown), GetParam().pruned);
  EXPECT_EQ(tree->nNodes, static_cast<int>(tree->allDownPass.size()));
  EXPECT_EQ(tree->nIntNodes, static_cast<int>(tree->intDownPass.size()));
}
// A node left with one child gives way to it and their branches add up: 2 + 3 + 5 = 10 for tip 2
// in Neighbours. In BasalTip the root would keep two children, so the clade dissolves into it and
// its branch goes to tip 3, 4 + 3 = 7. In RootOfRooted the branch of 5 disappears, as nothing is
// left above it.
INSTANTIATE_TEST_SUITE_P(
    Trees, PruneTest,
    testing::Values(
        PruneCase{"Nothing", "((1:1,2:2):3,3:4,4:5)", {}, "((1:1,2:2):3,3:4,4:5)"},
        PruneCase{"BasalTip", "((1:1,2:2):3,3:4,4:5)", {4}, "(1:1,2:2,3:7)"},
        PruneCase{"BasalTipBeforeClade", "(4:5,3:4,(1:1,2:2):3)", {4}, "(1:1,2:2,3:7)"},
        PruneCase{"CherryTip", "((1:1,2:2):3,3:4,4:5)", {1}, "(2:5,3:4,4:5)"},
        PruneCase{"Neighbours", "(((1:1,2:2):3,3:4):5,4:6,5:7)", {1, 3}, "(2:10,4:6,5:7)"},
        PruneCase{"WholeClade", "(((1:1,2:2):3,3:4):5,4:6,5:7)", {1, 2}, "(3:9,4:6,5:7)"},
        PruneCase{"RootOfRooted", "(((1:1,2:2):3,3:4):5,4:6)", {4}, "((1:1,2:2):3,3:4)"}),
    [](const auto& test) { return test.param.name; });

TEST_F(PolytomousEditsTest, RefusesToPruneTooMuch) {
  const PolyTreePtr tree = PolyTreeFrom("((1,2),3,4)");
  DefineTaxa(4, {1, 2});
  testing::internal::CaptureStdout();
  EXPECT_EQ(PrunePolyTree(*tree), ERROR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   Pruned tree has less than three taxa in it\n");
  EXPECT_EQ(TextOf(*tree), "((1,2),3,4)");
}

TEST_F(PolytomousEditsTest, PrunedTreesAreNumberedAnewWithTheirClockValues) {
  const PolyTreePtr tree = PolyTreeFrom("(((5,3),2),(1,4))");
  DefineTaxa(5, {2});
  AllocatePolyTreeRelClockParams(*tree, 1, 0);
  std::vector<KesFlt>& lengths = tree->bSets[0].effectiveBrLen;
  // Each value is ten times its node index, which shows later where it came from.
  for (int i = 0; i < 10; ++i) lengths[i] = 10 * i;
  EXPECT_EQ(PrunePolyTree(*tree), NO_ERROR);
  ResetTipIndices(*tree);
  ResetIntNodeIndices(*tree);
  std::string numbers;
  for (const PolyNode* node : tree->allDownPass) {
    numbers += node->label + "=" + std::to_string(node->index) + " ";
  }
  // Interior nodes have no label. The remaining tips close the gap that 2 left and get 0 to 3; the
  // interior nodes go on from 4.
  EXPECT_EQ(numbers, "5=3 3=1 =4 1=0 4=2 =5 =6 ");
  EXPECT_EQ(lengths[0], 0.0);
  EXPECT_EQ(lengths[1], 20.0);
  EXPECT_EQ(lengths[2], 30.0);
  EXPECT_EQ(lengths[3], 40.0);
  EXPECT_EQ(lengths[4], 50.0 + 60.0);  // the branch above the pruned tip's ancestor is part of it
  EXPECT_EQ(lengths[5], 70.0);
}

TEST_F(PolytomousEditsTest, OrdersChildrenByTheirSmallestTip) {
  // Counted from 0, so this is the tip named 6. It goes before 4 only while the tree is unrooted.
  localTaxa.localOutGroup = 5;
  const PolyTreePtr tree = PolyTreeFrom("((5,(6,4)),3,(2,1))");
  OrderTips(*tree);
  EXPECT_EQ(TextOf(*tree), "(((6,4),5),3,(1,2))");  // the outgroup counts as smallest
  tree->isRooted = YES;
  OrderTips(*tree);
  EXPECT_EQ(TextOf(*tree), "(((4,6),5),3,(1,2))");
}

TEST_F(PolytomousEditsTest, RootsAtTheAncestorOfATip) {
  const PolyTreePtr tree = PolyTreeFrom("((1:1,(2:2,3:3):23):123,4:4,5:5)");
  // Index 1 is tip 2. The branches between the old and the new root turn round but keep their
  // lengths: 23 now leads to the old ancestor and 123 to what is left of the old root. The
  // outgroup becomes the last child.
  EXPECT_EQ(MovePolyCalculationRoot(*tree, 1), NO_ERROR);
  EXPECT_EQ(TextOf(*tree, Lengths::kShown), "(3:3,(1:1,(4:4,5:5):123):23,2:2)");
  EXPECT_EQ(MovePolyCalculationRoot(*tree, 2), NO_ERROR);
  EXPECT_EQ(TextOf(*tree, Lengths::kShown), "((1:1,(4:4,5:5):123):23,2:2,3:3)");

  const PolyTreePtr star = PolyTreeFrom("((1,2),3,4,5)");
  EXPECT_EQ(MovePolyCalculationRoot(*star, 1), NO_ERROR);
  EXPECT_EQ(TextOf(*star), "(1,(3,4,5),2)");

  const PolyTreePtr rooted = PolyTreeFrom("((1,2),(3,4))");
  EXPECT_EQ(MovePolyCalculationRoot(*rooted, 1), NO_ERROR);
  EXPECT_EQ(TextOf(*rooted), "((1,2),(3,4))");
}

TEST_F(PolytomousEditsTest, RefusesAnImpossibleOutgroup) {
  const PolyTreePtr tree = PolyTreeFrom("((1,2),3,4)");
  testing::internal::CaptureStdout();
  EXPECT_EQ(MovePolyCalculationRoot(*tree, 4), ERROR);
  // With four tips, node 4 is interior, so index 0 now belongs to an interior node.
  std::swap(tree->nodes[0].index, tree->nodes[4].index);
  EXPECT_EQ(MovePolyCalculationRoot(*tree, 0), ERROR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   Outgroup index is out of range\n"
            "   Outgroup index set for internal node\n");
}

TEST_F(PolytomousEditsTest, DerootsIntoABasalTrichotomy) {
  // The two branches at the root become one of 3 + 4 = 7, and the clade's node goes, which leaves
  // 4 nodes of 5.
  const PolyTreePtr tree = PolyTreeFrom("(3:3,(1:1,2:2):4)");
  EXPECT_EQ(Deroot(*tree), NO_ERROR);
  EXPECT_EQ(TextOf(*tree, Lengths::kShown), "(1:1,2:2,3:7)");
  EXPECT_FALSE(tree->isRooted);
  EXPECT_EQ(tree->nNodes, 4);
  EXPECT_EQ(tree->nIntNodes, 1);
  EXPECT_EQ(Deroot(*tree), ERROR);
}

}  // namespace
}  // namespace kestrel

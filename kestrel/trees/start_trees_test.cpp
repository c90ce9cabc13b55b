/*
 * Checks the random start trees and the random perturbation by the text of the trees they leave.
 * Topologies are collected as clade strings, in which mirrored trees look alike. The fixture hands
 * one seed by reference to call after call, so each test runs through a single series of draws
 * that starts from the same value every time.
 */
#include "kestrel/trees/start_trees.hpp"

#include <map>

#include <gmock/gmock.h>

#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/testing/constraints_test.hpp"
#include "kestrel/trees/testing/tree_text.hpp"
#include "kestrel/trees/tree_constraints.hpp"

namespace kestrel {
namespace {

class StartTreesTest : public ConstraintsTest {
 protected:
  Seed seed_ = 20'000;
};

TEST_F(StartTreesTest, DrawsEveryTopologyEquallyOften) {
  for (const bool isRooted : {YES, NO}) {
    // Four tips in a rooted tree and five in an unrooted one both allow 3 * 5 = 15 topologies, so
    // 1500 draws should give each about 100.
    const TreePtr tree = AllocateFixedTree(isRooted ? 4 : 5, isRooted);
    std::map<std::string, int> counts;
    for (int i = 0; i < 1500; ++i) {
      if (isRooted) {
        BuildRandomRTopology(*tree, seed_);
      } else {
        BuildRandomUTopology(*tree, seed_);
      }
      ++counts[CladesOf(*tree)];
    }
    EXPECT_EQ(counts.size(), 15U);
    double chiSquare = 0.0;
    // A count of 120 adds 20 * 20 / 100 = 4. A topology that never came up would add nothing here,
    // which is why the number of topologies is checked first.
    for (const auto& [topology, count] : counts) chiSquare += (count - 100) * (count - 100) / 100.0;
    EXPECT_LT(chiSquare, 36.1);  // 14 degrees of freedom, p = 0.001
  }
}

TEST_F(StartTreesTest, SmallestTreesNeedNoDraw) {
  const TreePtr unrooted = AllocateFixedTree(3, NO);
  BuildRandomUTopology(*unrooted, seed_);
  EXPECT_EQ(TextOf(*unrooted), "(2,3,1)");
  const TreePtr rooted = AllocateFixedTree(2, YES);
  BuildRandomRTopology(*rooted, seed_);
  EXPECT_EQ(TextOf(*rooted), "(1,2)");
  EXPECT_EQ(rooted->root->index, 3);
  EXPECT_EQ(seed_, 20'000);
}

TEST_F(StartTreesTest, PerturbedTreesKeepTheirConstraints) {
  DefineTaxa(7);
  Define(HARD_CONSTRAINT, {1, 2, 3});
  Define(NEGATIVE_CONSTRAINT, {4, 5});
  const TreePtr tree = TreeFrom("(((1,2),3),((4,6),(5,7)))");
  Constrain(*tree);
  ASSERT_EQ(CheckSetConstraints(*tree), NO_ERROR);
  std::set<std::string> topologies;
  for (int i = 0; i < 3000; ++i) {
    // Each round starts from the tree that the last one left, so the rounds walk through the 270
    // allowed topologies.
    ASSERT_EQ(RandPerturb(*tree, 2, seed_), NO_ERROR);
    const std::string clades = CladesOf(*tree);
    // CladesOf puts the smaller tip first, so "(5,4)" needs no search.
    EXPECT_EQ(clades.find("(4,5)"), std::string::npos);
    topologies.insert(clades);
  }
  // 3 trees of tips 1 to 3, times the trees of this clade with tips 4 to 7 in which 4 and 5 aren't
  // neighbours.
  EXPECT_EQ(topologies.size(), 3U * (105U - 15U));
}

TEST_F(StartTreesTest, PerturbsOnlyWhatCanMove) {
  const TreePtr tree = TreeFrom("((1,2),(3,4),5)");
  // With five tips the interior nodes start at index 5: these are (1,2) and (3,4).
  tree->nodes[5].isLocked = tree->nodes[6].isLocked = YES;
  testing::internal::CaptureStdout();
  EXPECT_EQ(RandPerturb(*tree, 1, seed_), ERROR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   User tree cannot be perturbed because all nodes are locked\n");
  const TreePtr only = TreeFrom("(1,2,3)");
  EXPECT_EQ(RandPerturb(*only, 1, seed_), NO_ERROR);
  EXPECT_EQ(TextOf(*only), "(1,2,3)");
}

}  // namespace
}  // namespace kestrel

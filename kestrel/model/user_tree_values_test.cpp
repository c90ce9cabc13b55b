/*
 * Tests how user trees are found by exact, differently cased or shortened names, and how
 * population sizes pass from a user tree to a species tree. The code under test works on global
 * records, which the tests fill by hand and the fixture empties again.
 */
#include "kestrel/model/user_tree_values.hpp"

#include <gmock/gmock.h>

#include "kestrel/records/model_info.hpp"
#include "kestrel/records/user_trees.hpp"
#include "kestrel/trees/testing/poly_tree_text.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;

class UserTreeValuesTest : public testing::Test {
 protected:
  ~UserTreeValuesTest() override {
    userTree.clear();
    chainStates = {};
    modelSettings.clear();
  }
};

TEST_F(UserTreeValuesTest, NamesMayBeAbbreviatedWhileTheyAreClear) {
  // 'tree10' comes first to show that the order of the trees doesn't decide: 'tree1' also starts
  // 'tree10', yet finds 'Tree1'.
  for (const char* name : {"tree10", "Tree1", "start"}) {
    userTree.push_back(AllocatePolyTree(3));
    userTree.back()->name = name;
  }
  int index = 0;
  EXPECT_EQ(GetUserTreeFromName(index, "tree1"), NO_ERROR);
  EXPECT_EQ(index, 1);
  EXPECT_EQ(GetUserTreeFromName(index, "ST"), NO_ERROR);
  EXPECT_EQ(index, 2);
  testing::internal::CaptureStdout();
  // 'Tree' starts both 'tree10' and 'Tree1' and equals neither, even without regard to case.
  EXPECT_EQ(GetUserTreeFromName(index, "Tree"), ERROR);
  EXPECT_EQ(GetUserTreeFromName(index, "Other"), ERROR);
  EXPECT_EQ(index, -1);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   Several trees matched the abbreviated name 'tree'\n"
            "   Could not find tree 'other'\n");
}

TEST_F(UserTreeValuesTest, CaseTellsNamesApart) {
  for (const char* name : {"t", "T", "tree"}) {
    userTree.push_back(AllocatePolyTree(3));
    userTree.back()->name = name;
  }
  int index = 0;
  EXPECT_EQ(GetUserTreeFromName(index, "T"), NO_ERROR);
  EXPECT_EQ(index, 1);
  // Now 'TREE' and 'tree' both differ from 'Tree' in case alone, so neither wins.
  userTree[0]->name = "TREE";
  testing::internal::CaptureStdout();
  EXPECT_EQ(GetUserTreeFromName(index, "Tree"), ERROR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   Several trees matched the abbreviated name 'tree'\n");
}

TEST_F(UserTreeValuesTest, PopulationSizesFollowTheSpecies) {
  modelSettings.resize(1);
  Param speciesTree, popSize;
  speciesTree.treeIndex = 0;
  modelSettings[0].speciesTreeParam = &speciesTree;
  popSize.relParts = {0};
  popSize.nValues = 5;
  chainStates.mcmcTree.Allocate(1, 1);
  chainStates.paramValues.Allocate(1, 5);
  TreePtr& tree = chainStates.mcmcTree.Row(0, 0)[0];
  tree = TreeFrom("((1,2),3)");
  for (TreeNode& node : tree->nodes) node.label = std::array{"1", "2", "3", "", "", ""}[node.index];

  // The same groups with the branches in another order. Sizes go by node index: the tips have 10,
  // 20 and 30, the pair of 1 and 2 has 12, and the whole has 123.
  const PolyTreePtr sizes = PolyTreeFrom("(3,(2,1))");
  sizes->popSize = {10, 20, 30, 12, 123};
  ASSERT_EQ(SetPopSizeParam(popSize, 0, *sizes), NO_ERROR);
  EXPECT_THAT(GetParamVals(popSize, 0, 0), ElementsAre(10, 20, 30, 12, 123));

  // The pair of 2 and 3 is no group of the species tree.
  const PolyTreePtr other = PolyTreeFrom("(1,(2,3))");
  other->popSize = sizes->popSize;
  testing::internal::CaptureStdout();
  EXPECT_EQ(SetPopSizeParam(popSize, 0, *other), ERROR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   Non-matching partitions when setting population size parameter");
}

}  // namespace
}  // namespace kestrel

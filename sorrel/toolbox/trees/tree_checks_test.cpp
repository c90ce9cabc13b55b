/*
 * Breaks the slot order on purpose to see it reported, and compares the printed paths and nodes
 * with exact text, on a tree of four tips. Nodes 0 to 3 are a to d, node 4 is the top and node 5
 * joins a and b.
 */
#include "sorrel/toolbox/trees/tree_checks.hpp"

#include <utility>

#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"
#include "sorrel/trees/directions.hpp"
#include "sorrel/trees/newick_reader.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

class TreeChecksTest : public testing::Test {
 protected:
  // The tree is read when the fixture is constructed, before SetUp, so whatever the reading prints
  // isn't captured.
  void SetUp() override { testing::internal::CaptureStdout(); }
  const std::unique_ptr<Phylo_Tree> tree = Read_Tree("((a:0.1,b:0.2):0.05,c:0.3,d:0.4)");
};

TEST_F(TreeChecksTest, FindSlotsInTheWrongOrder) {
  Update_Dirs(*tree);
  Check_Dirs(*tree);
  std::swap(tree->edges[0].rght_dirs[0], tree->edges[0].rght_dirs[1]);
  EXPECT_THROW(Check_Dirs(*tree), RunEnd);
  // The right end of edge 0 is node 5, with tips 0 and 1 at its sides. The right order is 1, 0, so
  // the swap gives 0, 1.
  EXPECT_EQ(testing::internal::GetCapturedStdout().find("\n. Edge 0 ; v3=0 v4=1"), 0U);
}

TEST_F(TreeChecksTest, CountTheNodesOfAPath) {
  // Check_Path takes its steps from this table.
  Fill_Dir_Table(*tree);
  Check_Path(&tree->nodes[0], &tree->nodes[3], *tree);
  // The path runs over nodes 0, 5, 4 and 3.
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "path---------\npath---------\npath---------\npath---------\n");
}

TEST_F(TreeChecksTest, PrintALineForEachNode) {
  Print_Node(&tree->nodes[3], tree->nodes[3].v[0]);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "Node nums =   3   4  (dir=0);Node names = 'd' '' ; Branch num =   4 (4 3) 0.400000\n"
            "Node nums =   4   5  (dir=0);Node names = '' '' ; Branch num =   0 (4 5) 0.050000\n"
            "Node nums =   5   0  (dir=1);Node names = '' 'a' ; Branch num =   1 (5 0) 0.100000\n"
            "Node nums =   5   1  (dir=2);Node names = '' 'b' ; Branch num =   2 (5 1) 0.200000\n"
            "Node nums =   4   2  (dir=1);Node names = '' 'c' ; Branch num =   3 (4 2) 0.300000\n");
}

}  // namespace
}  // namespace sorrel

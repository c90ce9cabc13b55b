/*
 * Tests the walks on small trees read from Newick text, one of them with fewer taxa than there are
 * records for.
 */
#include "tarpan/trees/tree_walks.hpp"

#include <gmock/gmock.h>

#include "tarpan/trees/bipartitions.hpp"
#include "tarpan/trees/testing/test_tree.hpp"

namespace tarpan {
namespace {

using testing::ElementsAre;

TEST(TreeWalkTest, SeesWhatLiesBehindARecord) {
  TestTree tree({"A", "B", "C", "D", "E"});
  tree.Read("(A,B,(C,(D,E)));");
  const nodeptr cde = InnerBranches(tree.tr).back();
  EXPECT_EQ(countTips(cde, 5), 3);
  EXPECT_EQ(countTips(tree.tr.nodep[3], 5), 1);

  // Taxon numbers start at 1, so five taxa need six entries and entry 0 stays unset.
  std::vector<std::uint8_t> present(6);
  markNodesInTree(cde, tree.tr, present);
  EXPECT_THAT(present, ElementsAre(0, 0, 0, 1, 1, 1));
}

TEST(NodeRectifierTest, ListsParentsFirstAndKeepsFreeNodes) {
  TestTree tree(9);
  tree.Read("((t1,t2),(t3,t9),(t4,(t5,t6)));");  // lacks two taxa
  nodeRectifier(tree.tr);
  EXPECT_EQ(tree.tr.start->number, 1);
  std::vector<int> behind;  // tips
  std::vector<int> numbers;
  for (int i = 10; i < 18; ++i) {
    const nodeptr node = tree.tr.nodep[i];
    numbers.push_back(node->number);
    if (i < 15) behind.push_back(countTips(node, 9));
  }
  // Seen from t1 there are 6 tips, then 5 without t2. The groups of 3 and 2 below may come in
  // either order, but t5 with t6 follows its parent.
  EXPECT_THAT(behind, testing::AnyOf(ElementsAre(6, 5, 3, 2, 2), ElementsAre(6, 5, 2, 3, 2)));
  std::ranges::sort(numbers);
  EXPECT_THAT(numbers, ElementsAre(10, 11, 12, 13, 14, 15, 16, 17));
}

}  // namespace
}  // namespace tarpan

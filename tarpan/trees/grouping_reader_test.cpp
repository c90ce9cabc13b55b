/*
 * Reads small trees of groups and compares the built tree with the brackets in the text. Groups
 * are checked by the taxa behind the nodes, since the random numbers decide how large brackets are
 * resolved. A bracket that isn't closed must end the run.
 */
#include "tarpan/trees/grouping_reader.hpp"

#include <algorithm>
#include <random>
#include <set>

#include <gmock/gmock.h>

#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/trees/testing/test_tree.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

void ReadGroups(TestTree& tree, std::string text) {
  const File file(fmemopen(text.data(), text.size(), "r"));
  std::mt19937 random(1);
  treeReadLenMULT(file.get(), tree.tr, random);
}

// Every group is a part of the resolved tree, and each node belongs to the smallest one around it.
TEST(GroupingReaderTest, KeepsGroupsTogether) {
  TestTree tree(14);
  ReadGroups(tree, "(t1,t2,((t3,t4)x:1,t5,(t6,t7,t8,t9),t10),t11:2,(t12,t13));");
  const std::vector<std::set<int>> groups = {
      {3, 4, 5, 6, 7, 8, 9, 10}, {3, 4}, {6, 7, 8, 9}, {12, 13}};
  std::set<int> found;
  // Seen from t1, which is in no group, each group lies wholly behind one record if it was kept
  // together.
  for (const nodeptr p : PostOrder(tree.tr.nodep[1]->back)) {
    std::set<int> tips;
    for (const nodeptr q : PostOrder(p)) {
      if (q->number <= 14) tips.insert(q->number);
    }
    int innermost = 0;
    for (int group = 1; group <= 4; ++group) {
      if (tips == groups[group - 1]) found.insert(group);
      // Inner groups come later in the list, so the last hit is the smallest: {3,4} fits groups 1
      // and 2 and gets 2.
      if (std::ranges::includes(groups[group - 1], tips)) innermost = group;
    }
    EXPECT_EQ(tree.tr.constraintGroup[p->number], innermost) << testing::PrintToString(tips);
  }
  EXPECT_EQ(found.size(), 4U);
  EXPECT_EQ(tree.tr.constraintGroup[14], -1);
  EXPECT_EQ(tree.tr.ntips, 13);
  EXPECT_TRUE(tree.tr.grouped);
}

TEST(GroupingReaderTest, TakesARootOut) {
  TestTree tree(5);
  // Resolved, this has four inner nodes, one more than five taxa have without a root. The root's
  // number then goes to the last node, along with that node's group.
  ReadGroups(tree, "((t1,t2),(t3,t4,t5));");
  EXPECT_EQ(countTips(tree.tr.nodep[1]->back, 5), 4);
  EXPECT_EQ(countTips(tree.tr.leftRootNode, 5), 2);
  EXPECT_EQ(tree.tr.constraintGroup[tree.tr.leftRootNode->number], 1);
  EXPECT_EQ(tree.tr.constraintGroup[tree.tr.rightRootNode->number], 2);
}

TEST(GroupingReaderTest, RefusesAGroupThatStaysOpen) {
  TestTree tree(5);
  testing::internal::CaptureStdout();
  EXPECT_THROW(ReadGroups(tree, "(t1,t2,(t3,t4;"), RunEnd);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "Missing /) in treeReadLenMULT\n");
}

}  // namespace
}  // namespace tarpan

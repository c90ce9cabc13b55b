/*
 * Checks that subtrees are drawn evenly, and that a subtree can be copied out, rearranged and put
 * back.
 */
#include "kestrel/trees/embedded_subtree.hpp"

#include <map>

#include <gmock/gmock.h>

#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {
namespace {

TEST(GetRandomEmbeddedSubtreeTest, DrawsEachSubtreeEquallyOften) {
  const TreePtr tree = TreeFrom("((((1,2),3),(4,5)),6,7)");
  Seed seed = 99;
  std::map<std::vector<int>, int> counts;
  int nEmbedded = 0;
  constexpr int kDraws = 1000;
  for (int i = 0; i < kDraws; ++i) {
    ASSERT_EQ(GetRandomEmbeddedSubtree(*tree, 4, seed, nEmbedded), NO_ERROR);
    std::vector<int> marked;
    for (const TreeNode& node : tree->nodes) {
      // Nodes are visited in memory order, so the same subtree always gives the same key.
      if (node.marked) marked.push_back(node.index);
    }
    // Three terminals and the two nodes that join them; the node above isn't marked.
    EXPECT_EQ(marked.size(), 5U);
    ++counts[marked];
  }
  // One at ((1,2),3), two at its ancestor, one at the basal node.
  EXPECT_EQ(nEmbedded, 4);
  ASSERT_EQ(counts.size(), 4U);
  double chiSquare = 0.0;
  for (const auto& [subtree, count] : counts) chiSquare += (count - 250) * (count - 250) / 250.0;
  EXPECT_LT(chiSquare, 16.3);  // 3 degrees of freedom, p = 0.001

  // Eight leaves need seven terminals, but there are just six tips below the root, which is tip 7
  // itself.
  EXPECT_EQ(GetRandomEmbeddedSubtree(*tree, 8, seed, nEmbedded), ERROR);
}

TEST(EmbeddedSubtreeTest, ComesOutAndGoesBackRearranged) {
  const TreePtr tree = TreeFrom("((((1:1,2:2):12,3:3):123,(4:4,5:5):45):99,6:6,7:7)");
  for (const int index : {7, 2, 8, 9, 10}) tree->nodes[index].marked = YES;  // ((12,3),45)
  const TreePtr subtree = AllocateFixedTree(4, NO);
  CopyTreeToSubtree(*tree, *subtree);
  // The clades (1,2) and (4,5) are tips here, shown as 8 and 10. The node above appears as 12 with
  // the top's length, 99.
  EXPECT_EQ(TextOf(*subtree, Lengths::kShown), "((8:12,3:3):123,10:45,12:99)");

  // The clade of 4 and 5 changes places with that of 1 and 2.
  TreeNode* top = subtree->root->left;
  std::swap(top->left->left, top->right);
  top->left->left->anc = top->left;
  top->right->anc = top;
  // The new length must come back with the clade (1,2), while the branches of tips 1 and 2,
  // outside the subtree, keep theirs.
  top->right->length = 1.5;
  GetDownPass(*subtree);
  CopySubtreeToTree(*subtree, *tree);
  GetDownPass(*tree);
  EXPECT_EQ(TextOf(*tree, Lengths::kShown), "((((4:4,5:5):45,3:3):123,(1:1,2:2):1.5):99,6:6,7:7)");
}

}  // namespace
}  // namespace kestrel

/*
 * Draws a random connected part of a tree, copies it out as a small tree and joins it in again
 * after changes. SubtreeCounts first counts the possible subtrees from the tips upwards;
 * GetRandomEmbeddedSubtree then draws from the root downwards with these counts as weights, which
 * gives every subtree the same chance. The `marked` flags hand the choice to CopyTreeToSubtree. On
 * the way back, nodes are matched by index, so a caller may rearrange the small tree but must keep
 * its indices.
 */
#include "kestrel/trees/embedded_subtree.hpp"

#include <algorithm>
#include <vector>

#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/links.hpp"

namespace kestrel {
namespace {

// In how many ways a node can be the root of a subtree with 1 to `terminals` terminals.
class SubtreeCounts {
 public:
  SubtreeCounts(const BinaryTree& tree, int terminals)
      : columns_(terminals + 1), counts_(tree.nodes.size() * columns_) {
    for (const TreeNode* node : tree.allDownPass) {
      // With one terminal the node itself is the terminal, whatever hangs below it. Larger numbers
      // need two children, and counts stay 0 where there are too few tips.
      Count(*node, 1) = 1;
      if (node->right == nullptr) continue;
      for (int j = 2; j <= terminals; ++j) {
        // Adds up the ways to share j terminals between the children. For ((1,2),3),(4,5) and j =
        // 3 these are 1 * 1 with one on the left and 1 * 1 with two, so 2.
        for (int i = 1; i < j; ++i) Count(*node, j) += Split(*node, j, i);
      }
    }
  }

  int Of(const TreeNode& node, int terminals) const {
    return counts_[static_cast<std::size_t>(node.memIndex) * columns_ + terminals];
  }
  // With this many of the terminals below the left child.
  int Split(const TreeNode& node, int terminals, int left) const {
    return Of(*node.left, left) * Of(*node.right, terminals - left);
  }

 private:
  int& Count(const TreeNode& node, int terminals) {
    return counts_[static_cast<std::size_t>(node.memIndex) * columns_ + terminals];
  }

  // Has to stand before counts_, whose size is computed from it.
  int columns_;
  std::vector<int> counts_;
};

// The first of the weights at which their running sum exceeds a random part of the total.
template <class Weight>
int Draw(int first, int last, int total, Weight weight, Seed& seed) {
  // With the weights 0, 1, 0, 2, 1 and a threshold of 2, the running sum is 0, 1, 1, 3 and the
  // fourth entry is drawn.
  const int threshold = RandomIndex(total, seed);
  int sum = 0;
  for (int i = first; i < last; ++i) {
    sum += weight(i);
    if (sum > threshold) return i;
  }
  return last;
}

}  // namespace

Status GetRandomEmbeddedSubtree(BinaryTree& tree, int nLeaves, Seed& seed, int& nEmbedded) {
  const int terminals = nLeaves - 1;
  const SubtreeCounts counts(tree, terminals);
  nEmbedded = 0;
  for (TreeNode& node : tree.nodes) {
    node.marked = NO;
    node.x = node.y = 0;
  }
  for (TreeNode* node : tree.intDownPass) nEmbedded += node->x = counts.Of(*node, terminals);
  if (nEmbedded == 0) return ERROR;

  const int last = static_cast<int>(tree.intDownPass.size()) - 1;
  const int root = Draw(
      0, last, nEmbedded, [&](int i) { return tree.intDownPass[i]->x; }, seed);
  // y holds the number of terminals that a node is to get.
  std::vector<TreeNode*> tops = {tree.intDownPass[root]};
  tops[0]->y = terminals;
  tops[0]->marked = YES;
  // The y values in `tops` always add up to `terminals`, so while there are fewer entries than
  // that, one of them has y > 1 and the search succeeds.
  while (static_cast<int>(tops.size()) < terminals) {
    TreeNode*& top = *std::ranges::find_if(tops, [](const TreeNode* node) { return node->y > 1; });
    const TreeNode& node = *top;
    const auto ways = [&](int left) { return counts.Split(node, node.y, left); };
    node.left->y = Draw(1, node.y - 1, counts.Of(node, node.y), ways, seed);
    node.right->y = node.y - node.left->y;
    node.left->marked = node.right->marked = YES;
    // Written before push_back, which may move the vector's storage and leave `top` dangling.
    top = node.left;
    tops.push_back(node.right);
  }
  return NO_ERROR;
}

void CopyTreeToSubtree(const BinaryTree& tree, BinaryTree& subtree) {
  std::vector<TreeNode*> copies(tree.nodes.size(), nullptr);  // by place of the original
  int used = 0;
  const auto copy = [&](const TreeNode& from) {
    TreeNode& node = subtree.nodes[used++];
    node.index = from.index;
    node.length = from.length;
    // A terminal of the subtree can be a clade in the tree; without links it becomes a tip of the
    // copy.
    node.left = node.right = node.anc = nullptr;
    return &node;
  };
  for (const TreeNode* from : tree.allDownPass) {
    if (!from->marked) continue;
    TreeNode* node = copies[from->memIndex] = copy(*from);
    // Down-pass order means that the children's copies already exist.
    if (from->left != nullptr && from->left->marked) {
      Join(*node, *copies[from->left->memIndex], *copies[from->right->memIndex]);
    }
    if (from->anc->marked) continue;
    subtree.root = copy(*from->anc);
    subtree.root->length = 0.0;
    subtree.root->left = node;
    node->anc = subtree.root;
  }
  GetDownPass(subtree);
  subtree.isRooted = tree.isRooted;
  subtree.divisions = tree.divisions;
}

void CopySubtreeToTree(const BinaryTree& subtree, BinaryTree& tree) {
  const std::vector<TreeNode*> byIndex = NodesByIndex(tree);
  for (const TreeNode* from : subtree.allDownPass) {
    if (from == subtree.root) continue;
    TreeNode& node = *byIndex[from->index];
    node.length = from->length;
    // The marks show below which child of `above` held the subtree, even if another node is now
    // its top.
    node.marked = YES;
    // What hangs below a terminal in the tree stays there.
    if (from->left == nullptr) continue;
    Join(node, *byIndex[from->left->index], *byIndex[from->right->index]);
  }
  TreeNode& above = *byIndex[subtree.root->index];
  TreeNode* top = byIndex[subtree.root->left->index];
  if (above.left->marked) {
    above.left = top;
  } else if (above.right != nullptr && above.right->marked) {
    above.right = top;
  }
  // Join sets the ancestor of children, and the top is nobody's child in the loop. The tree's down
  // pass is left as it was, so the caller has to take it anew.
  top->anc = &above;
}

}  // namespace kestrel

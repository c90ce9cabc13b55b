#include "kestrel/trees/clock_trees.hpp"

#include <algorithm>

#include "kestrel/base/printing.hpp"

namespace kestrel {
namespace {

bool HasBranch(const TreeNode& node) { return node.anc != nullptr && node.anc->anc != nullptr; }

}  // namespace

Status InitClockBrlens(BinaryTree& tree) {
  if (!tree.isRooted) return Refuse("Tree is unrooted\n");
  for (TreeNode* node : tree.allDownPass) {
    node->x = node->right == nullptr ? 0 : 1 + std::max(node->left->x, node->right->x);
  }
  const int rootLevel = tree.root->left->x;
  for (TreeNode* node : tree.allDownPass) {
    node->nodeDepth = static_cast<KesFlt>(node->x) / rootLevel;
  }
  for (TreeNode* node : tree.allDownPass) {
    node->length = HasBranch(*node) ? node->anc->nodeDepth - node->nodeDepth : 0.0;
  }
  return NO_ERROR;
}

void SetNodeDepths(BinaryTree& tree) {
  for (TreeNode* node : tree.intDownPass) {
    node->nodeDepth = 0.0;
    for (const TreeNode* child : {node->left, node->right}) {
      const KesFlt childDepth = child->right == nullptr ? 0.0 : child->nodeDepth;
      node->nodeDepth = std::max(node->nodeDepth, childDepth + child->length);
    }
  }
  // The root's depth is right now. Tips lie in the present, unless they are dated.
  for (auto p = tree.allDownPass.rbegin(); p != tree.allDownPass.rend(); ++p) {
    TreeNode& node = **p;
    if (!HasBranch(node)) continue;
    const bool isPresent = node.right == nullptr && node.calib == nullptr;
    node.nodeDepth = isPresent ? 0.0 : node.anc->nodeDepth - node.length;
  }
}

}  // namespace kestrel

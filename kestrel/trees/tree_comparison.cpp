/*
 * Compares trees through maps from tip sets to the nodes below the branches. The maps are sorted
 * by tip set, so trees with the same branches give the same sequence however their children are
 * turned. For unrooted trees both maps take the sides without the second tree's root tip, which
 * makes different rootings comparable.
 */
#include "kestrel/trees/tree_comparison.hpp"

#include <algorithm>

#include "kestrel/base/text.hpp"
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {
namespace {

template <class Same>
bool AreBranchesSame(const BinaryTree& t1, const BinaryTree& t2, Same same) {
  if (t1.isRooted != t2.isRooted || t1.nNodes != t2.nNodes || t1.nIntNodes != t2.nIntNodes) {
    return NO;
  }
  const int rootTip = t2.isRooted ? -1 : t2.root->index;
  return std::ranges::equal(FindBranches(t1, rootTip), FindBranches(t2, rootTip), same);
}

bool HasLengthZero(const BinaryTree& tree, int tip) {
  const TreeNode* node = *std::ranges::find(tree.allDownPass, tip, &TreeNode::index);
  return AreDoublesEqual(node->length, 0.0, 1e-6);
}

}  // namespace

Branches FindBranches(const BinaryTree& tree, int rootTip) {
  const TreeSplits splits(tree);
  Branches branches;
  for (const TreeNode* node : tree.allDownPass) {
    // The root has no branch above it.
    if (node != tree.root) branches.emplace(splits.SideWithout(rootTip, *node), node);
  }
  return branches;
}

bool AreTopologiesSame(const BinaryTree& t1, const BinaryTree& t2) {
  return AreBranchesSame(t1, t2, [](const Branches::value_type& a, const Branches::value_type& b) {
    return a.first == b.first;
  });
}

bool AreTreesSame(const BinaryTree& t1, const BinaryTree& t2) {
  const auto same = [](const Branches::value_type& a, const Branches::value_type& b) {
    return a.first == b.first && AreDoublesEqual(a.second->length, b.second->length, 1e-6);
  };
  if (!AreBranchesSame(t1, t2, same)) return NO;
  if (t1.isRooted || t1.root->index == t2.root->index) return YES;
  // With different root tips, each tree's root is an ordinary tip in the other tree. It counts as
  // having length 0, so its branch there must be 0 too.
  return HasLengthZero(t1, t2.root->index) && HasLengthZero(t2, t1.root->index);
}

}  // namespace kestrel

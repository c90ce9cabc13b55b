#pragma once

#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/links.hpp"

namespace kestrel {

// For tests: moves a subtree, with the node that joins it to the tree, onto the branch above
// another node. NO when it can't go there.
inline bool Regraft(BinaryTree& tree, TreeNode& subtree, TreeNode& place) {
  const auto isBelowTop = [&tree](const TreeNode& node) {
    return node.anc != nullptr && !(tree.isRooted && node.anc == tree.root);
  };
  if (!isBelowTop(subtree) || !isBelowTop(*subtree.anc) || !isBelowTop(place)) return NO;
  TreeNode& joint = *subtree.anc;
  if (&place == &joint || &place == &Sibling(subtree)) return NO;
  for (const TreeNode* p = &place; p != nullptr; p = p->anc) {
    if (p == &subtree) return NO;
  }
  TreeNode& sibling = Sibling(subtree);
  LinkTo(joint) = &sibling;
  sibling.anc = joint.anc;
  LinkTo(place) = &joint;
  joint.anc = place.anc;
  Join(joint, subtree, place);
  GetDownPass(tree);
  return YES;
}

}  // namespace kestrel

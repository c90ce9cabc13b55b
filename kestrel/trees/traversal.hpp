#pragma once

#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// A subtree in down-pass order, children before their ancestor, however deep it is:
// for (TreeNode* p = FirstBelow(top); p != nullptr; p = NextBelow(p, top))
template <class Node>
Node* FirstBelow(Node* top) {
  while (top->left != nullptr) top = top->left;
  return top;
}

inline TreeNode* NextSibling(const TreeNode* node) {
  return node == node->anc->left ? node->anc->right : nullptr;
}
inline PolyNode* NextSibling(const PolyNode* node) { return node->sib; }

template <class Node>
Node* NextBelow(Node* node, const Node* top) {
  if (node == top) return nullptr;
  Node* sibling = NextSibling(node);
  return sibling == nullptr ? node->anc : FirstBelow(sibling);
}

}  // namespace kestrel

#pragma once

#include <type_traits>
#include <vector>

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
Node* NextBelow(Node* node, const std::type_identity_t<Node>* top) {
  if (node == top) return nullptr;
  Node* sibling = NextSibling(node);
  return sibling == nullptr ? node->anc : FirstBelow(sibling);
}

// The place among its ancestor's children where a node hangs. Put the new child there, then set the
// child's ancestor.
inline TreeNode*& LinkTo(const TreeNode& node) {
  return node.anc->left == &node ? node.anc->left : node.anc->right;
}
inline TreeNode& Sibling(const TreeNode& node) {
  return node.anc->left == &node ? *node.anc->right : *node.anc->left;
}

inline void ClearLinks(BinaryTree& tree) {
  for (TreeNode& node : tree.nodes) node.left = node.right = node.anc = nullptr;
}

inline void Join(TreeNode& node, TreeNode& left, TreeNode& right) {
  node.left = &left;
  node.right = &right;
  left.anc = right.anc = &node;
}

// Puts the new node on the branch above `node`, and the tip below it.
inline void InsertTip(TreeNode& newNode, TreeNode& tip, TreeNode& node) {
  TreeNode* above = node.anc;
  (above->left == &node ? above->left : above->right) = &newNode;
  newNode.anc = above;
  Join(newNode, tip, node);
}

// The nodes in use; null where no node has the index.
inline std::vector<TreeNode*> NodesByIndex(BinaryTree& tree) {
  std::vector<TreeNode*> nodes(tree.nodes.size(), nullptr);
  for (int i = 0; i < tree.nNodes; ++i) nodes[tree.nodes[i].index] = &tree.nodes[i];
  return nodes;
}

// Interior nodes get the numbers after the tips, in down-pass order.
inline void NumberInteriorNodes(BinaryTree& tree, int numTips) {
  for (TreeNode* node : tree.intDownPass) node->index = numTips++;
}

}  // namespace kestrel

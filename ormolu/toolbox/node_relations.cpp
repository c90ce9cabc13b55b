/*
 * Answers questions about a node by following its parent, child and sibling links, and writes
 * depths and path lengths into a tree. A parent links only to its first child, so a left neighbour
 * has to be searched for along the chain of siblings. Depths and path lengths build on the
 * parent's value, which is why both walk in preorder. Marks live outside the tree, in a set of
 * node addresses.
 */
#include "ormolu/toolbox/node_relations.hpp"

#include <algorithm>

#include "ormolu/Burlwood/trees/node_iterator.hpp"

namespace ormolu {

bool IsTheChild(const Node* node) { return node->GetAnc()->GetChild() == node; }

Node* LeftSiblingOf(const Node* node) {
  Node* left = node->GetAnc()->GetChild();
  while (left->GetSibling() != node) left = left->GetSibling();
  return left;
}

bool IsALeftDescendantOf(const Node* node, const Node* p) {
  while (node != nullptr && node != p && node != p->GetChild()) node = node->GetAnc();
  // If p is a leaf, its child is null, and a climb past the root would match it without the null
  // test.
  return node != nullptr && node == p->GetChild();
}

Node* GetLeafWithLabel(const Tree& tree, const std::string& label) {
  for (int i = tree.GetNumLeaves() - 1; i >= 0; --i) {
    if (tree[i]->GetLabel() == label) return tree[i];
  }
  return nullptr;
}

void GetNodeDepths(Tree& tree) {
  PreorderIterator nodes(tree.GetRoot());
  for (Node* node = nodes.begin(); node != nullptr; node = nodes.next()) {
    node->SetDepth(node == tree.GetRoot() ? 0 : node->GetAnc()->GetDepth() + 1);
  }
}

float getPathLengths(Tree& tree) {
  float longest = 0;
  PreorderIterator nodes(tree.GetRoot());
  for (Node* node = nodes.begin(); node != nullptr; node = nodes.next()) {
    // The root's own path length isn't set here; the other sums start from what it holds.
    if (node != tree.GetRoot()) {
      const float length = node->GetEdgeLength() < 1e-6F ? 0 : node->GetEdgeLength();
      node->SetPathLength(node->GetAnc()->GetPathLength() + length);
    }
    longest = std::max(longest, node->GetPathLength());
  }
  return longest;
}

void NodeMarks::MarkNodes(const Tree& tree, bool on) {
  PreorderIterator nodes(tree.GetRoot());
  for (const Node* node = nodes.begin(); node != nullptr; node = nodes.next()) SetMarked(node, on);
}

void NodeMarks::SetMarked(const Node* node, bool on) {
  if (on) {
    marked_.insert(node);
  } else {
    marked_.erase(node);
  }
}

}  // namespace ormolu

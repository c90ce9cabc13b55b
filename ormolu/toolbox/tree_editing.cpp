/*
 * Adds and removes nodes by changing parent, child and sibling links, and copies subtrees. Replace
 * and Unlink do the relinking around one node; the public functions build on them and call Update
 * once the links are complete.
 */
#include "ormolu/toolbox/tree_editing.hpp"

#include "ormolu/toolbox/node_relations.hpp"

namespace ormolu {
namespace {

// `node` takes the place of `old` among the children of its parent, or as the root.
void Replace(Tree& tree, const Node* old, Node* node) {
  // The place of `old` is found through its own links, so these must still be intact. They aren't
  // cleared here; AddNodeBelow sets them anew because its node stays in the tree.
  Node* const parent = old->GetAnc();
  if (parent == nullptr) {
    tree.SetRoot(node);
  } else if (IsTheChild(old)) {
    parent->SetChild(node);
  } else {
    LeftSiblingOf(old)->SetSibling(node);
  }
  node->SetAnc(parent);
  node->SetSibling(old->GetSibling());
}

// Leaves the siblings linked to each other, and returns the one beside the gap.
Node* Unlink(Node* node) {
  Node* neighbour = node->GetSibling();
  if (IsTheChild(node)) {
    node->GetAnc()->SetChild(neighbour);
  } else {
    neighbour = LeftSiblingOf(node);
    neighbour->SetSibling(node->GetSibling());
  }
  node->SetAnc(nullptr);
  node->SetSibling(nullptr);
  return neighbour;
}

}  // namespace

void AddNodeBelow(Tree& tree, Node* p, Node* below) {
  Node* const added = tree.NewNode();
  Replace(tree, below, added);
  added->SetChild(p);
  p->SetAnc(added);
  p->SetSibling(below);
  below->SetAnc(added);
  below->SetSibling(nullptr);
  tree.Update();
}

Node* RemoveNode(Tree& tree, Node* node) {
  Node* const parent = node->GetAnc();
  if (parent == nullptr) {
    if (tree.GetNumLeaves() == 1) tree.SetRoot(nullptr);
    tree.Update();
    return nullptr;
  }
  Node* const neighbour = Unlink(node);
  // Without a neighbour the parent has lost its only child and goes too: taking B out of
  // (A,(B)X,C) leaves (A,C).
  if (neighbour == nullptr) return RemoveNode(tree, parent);
  if (parent->GetChild()->GetSibling() == nullptr) {
    // Taking A out of ((A:1,B:2)X:3,C:4) gives B the length 2 + 3 = 5. Replace then overwrites B's
    // parent and sibling links with those of X.
    neighbour->SetEdgeLength(neighbour->GetEdgeLength() + parent->GetEdgeLength());
    Replace(tree, parent, neighbour);
  }
  tree.Update();
  return neighbour;
}

Tree CopyOfSubtree(const Tree& tree, Node* node) {
  Tree subtree;
  subtree.SetEdgeLengths(tree.GetHasEdgeLengths());
  subtree.SetInternalLabels(tree.GetHasInternalLabels());
  subtree.SetRoot(node);
  Tree copy(subtree);
  copy.Update();
  return copy;
}

}  // namespace ormolu

#pragma once

#include "ormolu/Burlwood/trees/tree.hpp"

namespace ormolu {

// After each of these the tree's counts, weights and degrees are current, its node list isn't.

// Puts a new inner node above `below`, with `p` as its first child. The tree made `p` (NewNode).
void AddNodeBelow(Tree& tree, Node* p, Node* below);

// Takes a node and its subtree out. A parent that is left with one child goes too, and the two
// edges become one. The result is the other child, or a neighbour of the node; null when the node
// had neither. The root can only be removed from a tree of one leaf.
Node* RemoveNode(Tree& tree, Node* node);

// The node and everything below it as a tree.
Tree CopyOfSubtree(const Tree& tree, Node* node);

}  // namespace ormolu

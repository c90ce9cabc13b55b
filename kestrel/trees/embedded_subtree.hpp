#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// Marks the nodes of a random subtree with this number of leaves. The node above its root counts as
// one, but isn't marked. nEmbedded is the number of such subtrees; ERROR when there is none.
Status GetRandomEmbeddedSubtree(BinaryTree& tree, int nLeaves, Seed& seed, int& nEmbedded);

// The marked nodes as a tree of their own, whose root is the node above them, and back. Its nodes
// keep their indices.
void CopyTreeToSubtree(const BinaryTree& tree, BinaryTree& subtree);
void CopySubtreeToTree(const BinaryTree& subtree, BinaryTree& tree);

}  // namespace kestrel

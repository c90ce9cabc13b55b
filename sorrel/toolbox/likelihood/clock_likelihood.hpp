#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// The log-likelihood of the tree after the age of the internal node `d` has changed. `a` is its
// neighbour towards the root, or the root itself. An age beyond those of the neighbours is brought
// back between them, and the three edges get their lengths from the ages. Both sides of every edge
// must be valid.
double Lk_Triplet(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree);

}  // namespace sorrel

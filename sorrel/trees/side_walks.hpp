#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Computes the side of edge `b` at its internal end `d` from the two edges behind it.
using SideUpdate = void (*)(Phylo_Tree& tree, Phylo_Edge* b, Phylo_Node* d);

// For every edge seen from `a` through `d`: the side that faces `a` (post-order), then the side
// that faces away from it (pre-order).
void UpdateFacingSides(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree, SideUpdate update);
void UpdateAvertedSides(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree, SideUpdate update);

}  // namespace sorrel

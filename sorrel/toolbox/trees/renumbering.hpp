#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// These number what lies behind `d`, seen from its neighbour `a`, in the order of a walk. What had
// a number before takes the old one of the node or edge that gets it. Nodes and edges move to the
// place of their number, so a pointer names something else afterwards. The order of the side slots,
// the direction table and the order of the sequences are the caller's to renew.

// Tips get the numbers from `next_tip` on, internal nodes those from `next_internal` on. `a` is
// numbered too when it is a tip.
void Reassign_Node_Nums(const Phylo_Node* a, const Phylo_Node* d, int& next_tip, int& next_internal,
                        Phylo_Tree& tree);

// The edge between `a` and `d` comes first.
void Reassign_Edge_Nums(const Phylo_Node* a, const Phylo_Node* d, int& next, Phylo_Tree& tree);

}  // namespace sorrel

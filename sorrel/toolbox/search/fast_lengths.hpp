#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Estimates the length of an edge from the expected pairs of states across it. Unless `approx` is
// set, Br_Len_Brent refines it. Both sides of the edge must be valid. Returns the log-likelihood.
double Fast_Br_Len(Phylo_Edge* edge, Phylo_Tree& tree, bool approx);

// The same for the three edges of an internal node; -1e10 for a tip.
double Triple_Dist(Phylo_Node* node, Phylo_Tree& tree, bool approx);

}  // namespace sorrel

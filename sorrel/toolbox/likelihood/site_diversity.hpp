#pragma once

#include <cstdio>
#include <span>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Counts for every edge side (`div_left`, `div_rght`) the sites at which its tips show 1, 2, ...
// states. The parsimony arrays of the tree are used for it, so Pars has to run again afterwards.
void Site_Diversity(Phylo_Tree& tree);

void Print_Diversity_Header(std::FILE* stream);

// The counts of each edge on the side that faces away from tip 0, unless a tip is all there is.
void Print_Diversity(std::FILE* stream, const Phylo_Tree& tree);

// Gives the edge's side at an internal end the states of all tips behind it, in place of the states
// that parsimony allows. The sides behind it must have theirs.
void Subtree_Union(Phylo_Node* node, Phylo_Edge* edge, Phylo_Tree& tree);

// Whether the log-likelihoods by pattern in `a` are higher than those in `b`, summed over the
// sites.
bool KH_Test(std::span<const double> a, std::span<const double> b, const Phylo_Tree& tree);

}  // namespace sorrel

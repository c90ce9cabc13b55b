#pragma once

#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Further ways to use the NNI records of a tree whose edges have been scored. They change topology
// and lengths only.

// Takes every length a share of the way from its saved value to the best one.
void Update_Bl(Phylo_Tree& tree, double share);

// Applies the best swaps of edges[beg] to edges[end - 1], and counts them.
void Make_N_Swap(Phylo_Tree& tree, const std::vector<Phylo_Edge*>& edges, int beg, int end);

// Applies the best swap of all; false when none improves the tree.
bool Make_Best_Swap(Phylo_Tree& tree);

// Makes `count` interchanges, each as likely as any other.
void Random_NNI(int count, Phylo_Tree& tree);

}  // namespace sorrel

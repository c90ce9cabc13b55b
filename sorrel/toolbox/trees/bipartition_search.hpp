#pragma once

#include <array>
#include <span>
#include <string>
#include <vector>

#include "sorrel/records/tree_records.hpp"
#include "sorrel/trees/bipartitions.hpp"

namespace sorrel {

// For each node, the tips behind each of its slots.
std::vector<std::array<TipSet, 3>> Get_List_Of_Reachable_Tips(const Phylo_Tree& tree);

// The number of tips that two lists share.
int Compare_List_Of_Reachable_Tips(const TipSet& a, const TipSet& b);

// Sorts edges by the product of the numbers of tips on their two sides.
void Sort_Edges_Depth(const Phylo_Tree& tree, std::vector<Phylo_Edge*>& edges);

// The share of the internal edges longer than `min_len` that the trees don't have in common, after
// a line that counts them; 0 when one tree has no such edge. The common ones get 1 more in
// `bip_score`.
double Compare_Bip_On_Existing_Edges(double min_len, Phylo_Tree& tree1, Phylo_Tree& tree2);

// How many edge sides hold exactly the tips with these names.
int Find_Bipartition(std::span<const std::string> names, const Phylo_Tree& tree);

// Sets `common_tip` of the tips that both trees have, by name, and clears it for all others.
void Find_Common_Tips(Phylo_Tree& tree1, Phylo_Tree& tree2);

// The digits of a number in base 2, the lowest first.
void Binary_Decomposition(int value, std::span<int> bits);

}  // namespace sorrel

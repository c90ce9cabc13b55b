#pragma once

#include <span>

#include "sorrel/likelihood/site_kernels.hpp"
#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Gives a linked tree the arrays that its likelihood needs, and the characters of `data` at its
// tips. The sequences are in the order of the tips.
void Make_Tree_4_Lk(Phylo_Tree& tree);

// The subtree behind a slot of a node, as the passes over the sites read it. Its edge's
// probabilities are brought up to date.
SiteSource SourceBehind(const Phylo_Node& node, int slot, Phylo_Tree& tree);

// Keeps the edge's length within its bounds and computes its transition probabilities.
void Update_PMat_At_Given_Edge(Phylo_Edge* b, Phylo_Tree& tree);

// Computes the side of edge `b` at its internal end `d` from the two edges behind it, whose sides
// and probabilities must be valid. Nothing is done when the same values would come out.
void Update_P_Lk(Phylo_Tree& tree, Phylo_Edge* b, Phylo_Node* d);

// For every edge seen from `a` through `d`: the side that faces `a` (post-order), then the side
// that faces away from it (pre-order).
void Post_Order_Lk(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree);
void Pre_Order_Lk(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree);

// For every edge along the path, the side at its end nearer to the start.
void Update_P_Lk_Along_A_Path(std::span<Phylo_Node* const> path, Phylo_Tree& tree);

}  // namespace sorrel

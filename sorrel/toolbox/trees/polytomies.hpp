#pragma once

#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// A polytomy is a set of internal nodes that are joined by edges without a length.

// Takes its length from an internal edge that is shorter than `threshold`.
void Detect_Polytomies(Phylo_Edge* edge, double threshold);

// Appends the nodes that hang from the polytomy of `d`, but for `a`.
void Get_List_Of_Nodes_In_Polytomy(Phylo_Node* a, Phylo_Node* d, std::vector<Phylo_Node*>& nodes);

}  // namespace sorrel

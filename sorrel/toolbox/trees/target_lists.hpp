#pragma once

#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// These append what they find in the subtree seen from `a` through its neighbour `d`.

// All edges, the one between `a` and `d` first.
void Get_List_Of_Target_Edges(Phylo_Node* a, Phylo_Node* d, std::vector<Phylo_Edge*>& edges);

// The same with the end of each edge that is nearer to `a`.
void Get_List_Of_Adjacent_Targets(Phylo_Node* a, Phylo_Node* d, std::vector<Phylo_Node*>& nodes,
                                  std::vector<Phylo_Edge*>& edges);

// Sorts edges by `topo_dist`.
void Sort_List_Of_Adjacent_Targets(std::vector<Phylo_Edge*>& edges);

}  // namespace sorrel

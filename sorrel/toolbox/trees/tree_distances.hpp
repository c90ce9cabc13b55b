#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Gives every edge behind `d`, seen from `a`, its distance from the edge between them: `topo_dist`
// in edges, `dist_btw_edges` in half their lengths. The caller sets both for the first edge.
void Get_Dist_Btw_Edges(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree);

// Gives every node its `dist_to_root`. `root` lies on the tree's root edge.
void Dist_To_Root(Phylo_Node* root, Phylo_Tree& tree);

// The same for `d` and all behind it; nothing is added for a missing edge. The root edge is never
// crossed.
void Dist_To_Root_Pre(Phylo_Node* a, Phylo_Node* d, Phylo_Edge* edge, Phylo_Tree& tree);

// Gives the root its distances from the ends of the root edge.
void Update_Root_Pos(Phylo_Tree& tree);

// Sets `anc` of `d` and all behind it, without crossing the root edge.
void Update_Ancestors(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree);

}  // namespace sorrel

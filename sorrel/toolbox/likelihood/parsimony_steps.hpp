#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Renews the side of `b` at `d`, unless that is a tip.
void Get_All_Partial_Pars(Phylo_Tree& tree, Phylo_Edge* b, Phylo_Node* a, Phylo_Node* d);

// The parsimony of the tree's current pattern, from the sides of an edge.
int Pars_Core(Phylo_Edge* b, Phylo_Tree& tree);

// The same from the edge of tip 0, into `site_pars`.
int Site_Pars(Phylo_Tree& tree);

// The parsimony of the tree, from the sides of an edge, which are computed first.
int Update_Pars_At_Given_Edge(Phylo_Edge* b, Phylo_Tree& tree);

// Whether some pattern needs a change on the edge when all changes cost the same. Prints the first
// one.
bool One_Pars_Step(Phylo_Edge* b, Phylo_Tree& tree);

}  // namespace sorrel

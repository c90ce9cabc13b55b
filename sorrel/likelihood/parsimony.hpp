#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Gives a linked tree the arrays that parsimony needs. The sequences are in the order of the tips.
void Make_Tree_4_Pars(Phylo_Tree& tree);

// The number (or cost) of changes that the tree needs, into `c_pars`.
int Pars(Phylo_Tree& tree, Sides sides = kOneSide);

// The same from the two sides of one edge.
int Pars_At_Given_Edge(Phylo_Edge* b, Phylo_Tree& tree);

// As their namesakes for likelihoods.
void Update_P_Pars(Phylo_Tree& tree, Phylo_Edge* b, Phylo_Node* d);
void Post_Order_Pars(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree);
void Pre_Order_Pars(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree);

}  // namespace sorrel

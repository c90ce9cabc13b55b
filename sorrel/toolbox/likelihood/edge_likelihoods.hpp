#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Renews the side of `b` at `d`, unless that is a tip.
void Get_All_Partial_Lk_Scale(Phylo_Tree& tree, Phylo_Edge* b, Phylo_Node* a, Phylo_Node* d);

// The log-likelihood of the tree's current pattern; 0 when no site has it.
double Site_Lk(Phylo_Tree& tree);

// Lk_At_Given_Edge after the edge's sides are renewed, but for the one at `excluded`.
double Update_Lk_At_Given_Edge_Excluding(Phylo_Edge* b, Phylo_Tree& tree,
                                         const Phylo_Node* excluded);

// Renews the side of `edge` at its internal end `a`, and of every edge behind its other end `d` the
// side that faces `a`.
void Update_SubTree_Partial_Lk(Phylo_Edge* edge, Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree);

// The same for all edges around `edge`, outwards. Returns the log-likelihood there.
double Update_All_Partial_Lk(Phylo_Edge* edge, Phylo_Tree& tree);

// Prints the log-likelihood from `b`, which joins `a` and `d`, and from every edge behind `d`.
void Print_Lk_Given_Edge_Recurr(Phylo_Node* a, Phylo_Node* d, Phylo_Edge* b, Phylo_Tree& tree);

// The log-likelihood of every site, and the supports of the internal edges.
void JF(const Phylo_Tree& tree);

}  // namespace sorrel

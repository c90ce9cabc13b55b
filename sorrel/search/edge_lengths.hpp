#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Moves the length of an edge to its maximum-likelihood value between ax and cx, starting from bx,
// and returns the log-likelihood there. The sides of the edge must be valid. With `quick`, the
// first gain is enough; with `iter_max` lengths the search ends in any case.
double Br_Len_Brent(double ax, double bx, double cx, double tol, Phylo_Edge* edge, Phylo_Tree& tree,
                    int iter_max, bool quick);

// The same between all lengths, from the present one, with the tree's settings.
double OptimiseLength(Phylo_Edge* edge, Phylo_Tree& tree);

// Optimises the length of `edge`, which joins `a` and `d`, and of every edge behind `d`.
void Optimize_Br_Len_Serie(Phylo_Node* a, Phylo_Node* d, Phylo_Edge* edge, Phylo_Tree& tree);

// Scores the tree and optimises every length once, on a walk from a tip.
void OptimiseAllLengths(Phylo_Tree& tree, int tip = 0);

// Puts the best length of every edge at a tip into its NNI record; the tree stays as it is.
void Optimiz_Ext_Br(Phylo_Tree& tree);

}  // namespace sorrel

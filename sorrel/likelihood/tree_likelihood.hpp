#pragma once

#include "sorrel/likelihood/site_kernels.hpp"
#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// The log-likelihood of the tree with its model and lengths as they are now, into `c_lnL`.
void Lk(Phylo_Tree& tree, Sides sides = kOneSide);
double Return_Lk(Phylo_Tree& tree, Sides sides = kOneSide);
double Return_Abs_Lk(Phylo_Tree& tree);

// The same from the two sides of one edge, for its current length.
double Lk_At_Given_Edge(Phylo_Edge* b, Phylo_Tree& tree);

// The same with the derivatives by the length of the edge.
EdgeSlope SlopeAtGivenEdge(Phylo_Edge* b, Phylo_Tree& tree);

// Computes the sides at the edge first.
double Update_Lk_At_Given_Edge(Phylo_Edge* b, Phylo_Tree& tree);

// The log-likelihood of one pattern, from the two sides of an edge.
double Lk_Core(Phylo_Edge* b, int pattern, Phylo_Tree& tree);

// Fills `site_lk_per_class` with logarithms for the tree as it was last evaluated by Lk.
void FillSiteLkPerClass(Phylo_Tree& tree);

// The log-likelihood when every pattern has a probability of its own, into `unconstrained_lnL`.
void Unconstraint_Lk(Phylo_Tree& tree);

}  // namespace sorrel

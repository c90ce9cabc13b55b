#pragma once

#include "sorrel/numerics/line_search.hpp"
#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Further searches for the length of an edge with the highest log-likelihood. The sides of the edge
// must be valid.

// Br_Len_Brent around the current length.
double Br_Len_Brent_Default(Phylo_Edge* edge, Phylo_Tree& tree);

// A golden-section search within ax, bx, cx. The best length goes into `xmin`, its log-likelihood
// is returned, and the edge keeps the last length that was tried.
double Br_Len_Golden(double ax, double bx, double cx, double tol, double& xmin, Phylo_Edge* edge,
                     Phylo_Tree& tree);

// Brackets the best length, starting from two others. The values are negative log-likelihoods.
Bracket Br_Len_Brak(double ax, double bx, Phylo_Edge* edge, Phylo_Tree& tree);

}  // namespace sorrel

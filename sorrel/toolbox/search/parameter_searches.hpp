#pragma once

#include "sorrel/numerics/line_search.hpp"
#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Further searches for the value of one parameter with the highest log-likelihood of the tree.

// Brackets the best value of a parameter of the model between two bounds, starting from two others.
// The values are negative log-likelihoods.
Bracket Generic_Brak(double& parameter, double ax, double bx, double lower, double upper,
                     Phylo_Tree& tree);

// A golden-section search within ax, bx, cx. The best value goes into `xmin`, its negative
// log-likelihood is returned, and the parameter keeps the last value that was tried.
double RRparam_GTR_Golden(double ax, double bx, double cx, double tol, double& xmin,
                          Phylo_Tree& tree, double& parameter, int n_iter_max);

// Moves the age of the internal node `des`, whose neighbour towards the root is `anc`, to its best
// value, and returns the log-likelihood there. Both sides of every edge must be valid.
double Node_Time_Brent(double ax, double bx, double cx, double tol, Phylo_Node* anc,
                       Phylo_Node* des, Phylo_Tree& tree, int n_iter_max);

// Moves the shape of the branch-rate distribution to its best value, with a line for every trial,
// and returns the log-likelihood with the most probable rates.
double Branch_Rate_Shape_Brent(double ax, double bx, double cx, double tol, Phylo_Tree& tree,
                               int n_iter_max);

}  // namespace sorrel

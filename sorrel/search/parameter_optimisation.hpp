#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Moves one parameter of the model to its best value between two bounds, starting from its current
// value. `c_lnL` must be up to date.
void Optimize_Single_Param_Generic(Phylo_Tree& tree, double& parameter, double lower, double upper,
                                   double tol);

// One pass over all free parameters of the model.
void Optimiz_All_Free_Param(Phylo_Tree& tree, bool verbose);

// Alternates lengths and parameters on a fixed topology until the log-likelihood settles.
void Round_Optimize(Phylo_Tree& tree, int n_round_max);

}  // namespace sorrel

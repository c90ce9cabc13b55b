#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// One pass over all free parameters of the model.
void Optimiz_All_Free_Param(Phylo_Tree& tree, bool verbose);

// Alternates lengths and parameters on a fixed topology until the log-likelihood settles.
void Round_Optimize(Phylo_Tree& tree, int n_round_max);

}  // namespace sorrel

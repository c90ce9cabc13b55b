#pragma once

#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// One pass over all free parameters of the model.
void Optimiz_All_Free_Param(Phylo_Tree& tree, bool verbose);

// Fits lengths and parameters on a fixed topology. While a search for it goes on, that starts from
// where they stand, and takes at most `n_round_max` rounds. Otherwise it ends no lower than with
// the `given` lengths over all sites, if there are any.
void Round_Optimize(Phylo_Tree& tree, int n_round_max, const std::vector<double>& given = {});

}  // namespace sorrel

#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Gives a linked tree its data and model, and makes it ready for likelihoods and searches. The
// topology stays.
void Prepare_Tree_For_Lk(Phylo_Tree& tree, Compressed_Align& data, Subst_Model& model,
                         Run_Options& options);

}  // namespace sorrel

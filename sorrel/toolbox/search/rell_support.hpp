#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// The share of 1000 samples of the sites in which the tree's arrangement at an edge is at least as
// good as both others, by the log-likelihoods in `nni_site_lk`.
double Statistics_to_RELL(const Phylo_Tree& tree);

}  // namespace sorrel

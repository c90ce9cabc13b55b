#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Computes the support of every internal edge and locks the topology.
void aLRT(Phylo_Tree& tree);

// The parametric support of a likelihood-ratio statistic.
double Statistics_To_Probabilities(double x);

// The SH-like support from the tree's `nni_site_lk`.
double Statistics_To_SH(const Phylo_Tree& tree);

}  // namespace sorrel

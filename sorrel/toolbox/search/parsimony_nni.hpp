#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Interchanges judged by parsimony. Lengths stay as they are.

// Scores the two rearrangements around an internal edge in its NNI record. The tree stays as it is;
// both sides of every edge and `c_pars` must be valid.
void NNI_Pars(Phylo_Tree& tree, Phylo_Edge* edge);

// Improves the topology in at most `n_step_max` steps of many interchanges at once.
void Simu_Pars(Phylo_Tree& tree, int n_step_max);

}  // namespace sorrel

#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Improves tree, lengths and model by nearest-neighbour interchanges until nothing is gained.
void Simu_Loop(Phylo_Tree& tree);

// Ends any search: interchanges, lengths and model in turn until no interchange with its five
// lengths optimised is better than the tree.
void FinishWithNNI(Phylo_Tree& tree);

// At most `n_step_max` steps of it, without the model. Returns the swaps of the last step.
int Simu(Phylo_Tree& tree, int n_step_max);

}  // namespace sorrel

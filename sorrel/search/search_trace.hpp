#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Writes the tree to the trace file, if there is one, and its site likelihoods when both are asked
// for and `sites` is set.
void WriteTrace(Phylo_Tree& tree, bool sites);

// Ends the run when supports have been computed for the topology: it must not change any more.
void RefuseLockedTree(const Phylo_Tree& tree);

}  // namespace sorrel

#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Fits lengths and parameters on a fixed topology, from where the lengths stand. The likelihood may
// have several peaks, so the models that are contained in that of the tree are fitted first, and
// the best of them is continued: no model fits worse than one that it contains.
void FitFromContainedModels(Phylo_Tree& tree);

}  // namespace sorrel

#pragma once

#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Fits lengths and parameters on a fixed topology, from where the lengths stand. The likelihood may
// have several peaks, so the models that are contained in that of the tree are fitted first, and
// the best of them is continued: no model fits worse than one that it contains. Nor does any fit
// worse than with the lengths where it began, or with those `given`, if any, over all sites.
void FitFromContainedModels(Phylo_Tree& tree, const std::vector<double>& given = {});

}  // namespace sorrel

#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"
#include "tarpan/search/saved_trees.hpp"

namespace tarpan {

// Rapid bootstraps (-x): all replicates share one model, and most of them start from the tree of
// the one before. Their trees go to the bootstrap file. `numberOfRuns` is then how many there are,
// and the data of `tr` are the alignment again. Returns every fifth tree, from the first on.
topologyList RunRapidBootstraps(treeInstance& tr, analysisDef& adef);

}  // namespace tarpan

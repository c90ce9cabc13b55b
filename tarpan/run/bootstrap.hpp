#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Standard bootstraps (-b): a whole search with a model of its own for each replicate of the
// alignment. Their trees go to the bootstrap file. `numberOfRuns` is then how many there are.
void doBootstrap(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

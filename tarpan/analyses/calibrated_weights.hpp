#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// -f u: writes column weights for later runs: on how many random trees each column is no likelier
// than on the tree in `tr`, which has its model and its branch lengths.
void morphologicalCalibration(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

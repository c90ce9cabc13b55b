#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// -f x: writes the distance between every two taxa, under the model that fits the tree in `tr`.
void computeDistances(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

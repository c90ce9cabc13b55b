#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Fits the model to the tree in `tr`, which lacks taxa, then finds the best places for these by
// likelihood. Writes the placement files. -f v
void classifyML(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

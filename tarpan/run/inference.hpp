#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Searches for the best tree, as often as -# says and each time from another start tree. Then
// compares the results under a gamma distribution of rates, improves the best one and writes it.
void doInference(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

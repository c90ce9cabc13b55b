#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Shape, invariant sites, tree length, rates and frequencies of every partition.
void printModelParams(const treeInstance& tr, const analysisDef& adef);

void printBaseFrequencies(const treeInstance& tr);

}  // namespace tarpan

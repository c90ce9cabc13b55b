#pragma once

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Finds a better rate for each site (CAT) and sorts the sites into at most `maxCategories`
// categories. When that makes the tree worse, everything stays as it was. `likelihood` is up to
// date, before and afterwards.
void optimizeRateCategories(treeInstance& tr, int maxCategories);

}  // namespace tarpan

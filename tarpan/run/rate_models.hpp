#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Both change how rates differ between sites: from categories (CAT) to a gamma distribution and
// back. The vectors are out of date then.
void catToGamma(treeInstance& tr, const analysisDef& adef);
void gammaToCat(treeInstance& tr);

}  // namespace tarpan

#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// A quick search for a good tree (-f E and -f F): subtrees move outwards along the most promising
// branches only, and the four subtrees around each inner branch are joined in the best way.
void fastSearch(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

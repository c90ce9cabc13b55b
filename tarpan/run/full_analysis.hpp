#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Rapid bootstraps (-x). With -f a the search for the best tree follows: it begins with some of
// their trees. The share of replicates that have its branches is then drawn on it.
void doAllInOne(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Finds all places where the taxa that the tree in `tr` lacks cost the fewest changes. The branch
// values are lengths as they were read. Writes the placement files. -f y
void classifyMP(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

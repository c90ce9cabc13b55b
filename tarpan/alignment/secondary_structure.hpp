#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Reads which columns pair. The alignment has its columns and partitions, and stays as it is.
void parseSecondaryStructure(treeInstance& tr, analysisDef& adef);

// Makes one column of every pair, in a partition that is added for them. Its codes are pairs of
// bases.
void adaptRdataToSecondary(treeInstance& tr);

}  // namespace tarpan

#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Writes the alignment, and the files that go with it, without the columns that the exclusion file
// lists.
void handleExcludeFile(const treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Reads the alignment and the files that go with it: column weights, partitions, secondary
// structure and protein models. Makes the node records. Columns that pair stay apart until
// makeweights joins them, so files that are derived from the alignment show it as it was read. With
// `treeTaxaOnly` the taxa are there already, and only the node records are made.
void getinput(analysisDef& adef, treeInstance& tr);

}  // namespace tarpan

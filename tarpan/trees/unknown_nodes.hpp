#pragma once

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// A partition without data for any taxon of a subtree can't tell where on its way that begins, so a
// fit leaves the node anywhere. Puts such nodes where the other partitions have them, on average.
// The likelihood stays as it is; vectors have to be computed anew.
void PlaceUnknownNodes(treeInstance& tr);

}  // namespace tarpan

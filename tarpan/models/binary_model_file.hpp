#pragma once

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Saves the fitted model of all partitions for later runs with -R.
void writeBinaryModel(const treeInstance& tr);

// Takes the model over from the file of an earlier run on the same alignment and partitions, after
// initModel. Ends the run when the file doesn't fit them.
void readBinaryModel(treeInstance& tr);

}  // namespace tarpan

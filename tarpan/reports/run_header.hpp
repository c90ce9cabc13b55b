#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// What the run does, with which data and models: its first report, on screen and in the info file.
// The invariant patterns have been counted.
void printModelAndProgramInfo(const treeInstance& tr, const analysisDef& adef);

// Whether some protein partitions share one set of free rates and others have their own. None of
// these rates can be fitted then.
bool MixesProteinGTR(const treeInstance& tr);

}  // namespace tarpan

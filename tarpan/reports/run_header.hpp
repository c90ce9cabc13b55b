#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// What the run does, with which data and models: its first report, on screen and in the info file.
void printModelAndProgramInfo(const treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

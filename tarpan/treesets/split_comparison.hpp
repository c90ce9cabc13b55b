#pragma once

#include <string>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Writes how often each split occurs in the trees of a file and in those of `runFiles.tree_file`,
// and how well the two agree.
void compareBips(treeInstance& tr, const std::string& treeSetFileName, const analysisDef& adef);

}  // namespace tarpan

#pragma once

#include <string>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Finds taxa whose place differs so much among the trees of a file that the consensus has more
// splits without them (-J MR_DROP and STRICT_DROP). Reports them and writes the trees without them.
void computeRogueTaxa(treeInstance& tr, const std::string& treeSetFileName,
                      const analysisDef& adef);

}  // namespace tarpan

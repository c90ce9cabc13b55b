#pragma once

#include <string>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Writes the tree of the first file, with the share of the second file's trees that have each of
// its inner branches, to the support files of the run. The tree must come with branch lengths.
void calcBipartitions(treeInstance& tr, const analysisDef& adef,
                      const std::string& bestTreeFileName, const std::string& treeSetFileName);

}  // namespace tarpan

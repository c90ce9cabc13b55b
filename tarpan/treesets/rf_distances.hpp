#pragma once

#include <string>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Writes the Robinson-Foulds distance of every pair of trees in a file, also weighted by support if
// all inner branches of all trees have one.
void computeRF(treeInstance& tr, const std::string& treeSetFileName, const analysisDef& adef);

}  // namespace tarpan

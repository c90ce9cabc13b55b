#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Writes the tree as the best one of the run: with branch lengths, and with a set of them for each
// partition once for each.
void WriteBestTree(const treeInstance& tr, const analysisDef& adef);

// Says where that tree is.
void ReportBestTree(const treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Writes an alignment file for each partition. Before makeweights.
void splitMultiGene(const treeInstance& tr);

// Writes `numberOfRuns` alignments whose columns are drawn anew. After makeweights.
void generateBS(const treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

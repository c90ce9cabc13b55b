#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The line after one search or bootstrap replicate, which took `seconds` and moved subtrees up to
// `rearrangement` nodes far.
void writeInfoFile(const analysisDef& adef, const treeInstance& tr, double seconds,
                   int rearrangement);

// The last report of a standard bootstrap with so many replicates.
void SummariseBootstraps(const treeInstance& tr, int count);

// The last report of the modes that return to the driver: time, likelihood and the files written.
void finalizeInfoFile(const treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

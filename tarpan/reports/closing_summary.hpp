#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The line after one search or bootstrap replicate, which took `seconds`.
void writeInfoFile(const analysisDef& adef, const treeInstance& tr, double seconds);

// The last report of the modes that return to the driver: time, likelihood and the files written.
void finalizeInfoFile(const treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

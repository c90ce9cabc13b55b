#pragma once

#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Whether the partition's exchangeabilities are fitted. Otherwise its model fixes them.
bool HasFittedRates(const treeData& tr, const partitionInfo& partition);

// The exchangeabilities as reports and files show them: fitted ones relative to the last.
std::vector<double> RelativeRates(const treeData& tr, const partitionInfo& partition);

}  // namespace tarpan

#pragma once

#include <span>
#include <string>
#include <vector>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"
#include "tarpan/trees/bipartitions.hpp"

namespace tarpan {

// The splits of an extended majority-rule consensus, the best supported first: each that fits those
// before it, up to a binary tree. With `ignore` they needn't fit.
std::vector<int> mre(const bipartitionHashTable& h, std::span<const int> supports, int mxtips,
                     bool ignore);

// Writes the consensus of a file of trees (-J MR, MRE and STRICT).
void computeConsensusOnly(treeInstance& tr, const std::string& treeSetFileName,
                          const analysisDef& adef);

}  // namespace tarpan

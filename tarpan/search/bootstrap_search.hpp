#pragma once

#include <cstdint>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Searches from the tree in `tr`, whose likelihood is up to date, to a better one. The model stays
// as it is.

// A short one for a rapid bootstrap: two sweeps at most, which move subtrees so far as it draws and
// returns.
int computeBOOTRAPID(treeInstance& tr, const analysisDef& adef, std::int64_t& seed);

// Fast sweeps as long as they help. How far subtrees move is found out first.
void optimizeRAPID(treeInstance& tr, const analysisDef& adef);

// Thorough sweeps. Whenever one doesn't help, the next one moves subtrees farther.
void thoroughOptimization(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

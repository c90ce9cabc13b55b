#pragma once

#include <cstdint>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Searches from the tree in `tr`, whose likelihood is up to date, to a better one. The model stays
// as it is.

// A short one for a rapid bootstrap: two sweeps at most, of a length that is drawn.
void computeBOOTRAPID(treeInstance& tr, analysisDef& adef, std::int64_t& seed);

// Fast sweeps as long as they help. How far subtrees move is found out first.
void optimizeRAPID(treeInstance& tr, analysisDef& adef);

// Thorough sweeps. Whenever one doesn't help, the next one moves subtrees farther.
void thoroughOptimization(treeInstance& tr, analysisDef& adef);

}  // namespace tarpan

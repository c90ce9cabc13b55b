#pragma once

#include <cstdint>
#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// These patterns alone, with these weights.
compressedAlignment TakePatterns(const compressedAlignment& full, const std::vector<int>& counts,
                                 const std::vector<int>& patterns);

// Makes a bootstrap replicate the tree's data: the columns of the full alignment drawn anew, each
// partition as many as it has. Patterns that weren't drawn are gone. `full` is a copy of `tr.cdta`
// from before the first replicate; its rate categories and invariant codes go with their patterns.
// With `fixRates` the CAT rates are scaled to a mean of 1 again; a new model needs no rates yet.
// The vectors are dropped, so a full traversal comes next.
void computeNextReplicate(treeInstance& tr, const compressedAlignment& full, std::int64_t& seed,
                          bool fixRates);

// Makes the full alignment the tree's data again, under the present model.
void reductionCleanup(treeInstance& tr, const compressedAlignment& full);

}  // namespace tarpan

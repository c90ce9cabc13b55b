#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Fits the model and the branch lengths to the tree, until a round over all parameters gains no
// more than `likelihoodEpsilon`. With `resetModel` they start from their defaults, else from what
// they are and `likelihood` is up to date. `testGaps` lets testGapped choose the implementation.
void modOpt(treeInstance& tr, const analysisDef& adef, bool resetModel, bool testGaps,
            double likelihoodEpsilon);

// Sets all branch values to their default.
void resetBranches(treeInstance& tr);

}  // namespace tarpan

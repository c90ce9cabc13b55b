#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// From this `likelihoodEpsilon` on, a fit only prepares a search, which looks for better trees
// anyway: it ends at the first peak.
inline constexpr double kCoarseFit = 1.0;

// Fits the model and the branch lengths to the tree, until a round over all parameters gains no
// more than `likelihoodEpsilon`. With `resetModel` they start from their defaults, else from what
// they are and `likelihood` is up to date. `testGaps` lets testGapped choose the implementation.
void modOpt(treeInstance& tr, const analysisDef& adef, bool resetModel, bool testGaps,
            double likelihoodEpsilon);

// Sets all branch values to their default.
void resetBranches(treeInstance& tr);

}  // namespace tarpan

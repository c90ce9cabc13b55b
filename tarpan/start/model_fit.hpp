#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// As modOpt. With -R the model comes from its file instead, and only the branch lengths are fitted.
void FitModel(treeInstance& tr, const analysisDef& adef, bool resetModel, bool testGaps,
              double likelihoodEpsilon);

}  // namespace tarpan

#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The search for the best tree, from the tree in `tr` on. Also fits the model.
void computeBIGRAPID(treeInstance& tr, analysisDef& adef);

}  // namespace tarpan

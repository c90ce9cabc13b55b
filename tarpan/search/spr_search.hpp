#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The search for the best tree, from the tree in `tr` on. Also fits the model. Returns how far its
// fast sweeps moved subtrees.
int computeBIGRAPID(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

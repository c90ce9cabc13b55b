#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Ends the run with a message when the alignment is shorter than the window.
void checkSlidingWindow(const treeInstance& tr, const analysisDef& adef);

// Takes each taxon out of the tree and finds its best place again, separately for each window of
// neighbouring columns. Writes how far from its branch the windows around each column put a taxon
// on average, in nodes. -f S
void computePlacementBias(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

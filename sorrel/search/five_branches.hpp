#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Scores the three arrangements at an internal edge, each with its five nearest lengths optimised,
// in the edge's NNI record and `nni_site_lk`. The tree stays as it is. The result names the better
// alternative: 1 or 3 the first, 2 or 4 the second (3 and 4: both beat the tree), 0 none. Unless
// `exact` is set, an alternative that can't win isn't optimised to the end.
int NNI_Neigh_BL(Phylo_Edge* e, Phylo_Tree& tree, bool exact);

// Applies the best rearrangement found in this way; false when there is none.
bool Check_NNI_Five_Branches(Phylo_Tree& tree);

// Applies an alternative and optimises its five lengths.
void Make_Target_Swap(Phylo_Tree& tree, Phylo_Edge* e, int configuration);

}  // namespace sorrel

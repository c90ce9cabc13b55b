#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Gives a search its first tree, with optimised branch lengths and its likelihood: the one of the
// tree file (-t, -r, -g), else a random one (-d) or one made by parsimony, which is written to its
// file; with -y that is all. `start` is taxon 1. In PARSIMONY_ADDITION and the placement modes
// the tree comes back without a likelihood, the latter without the taxa to place.
void getStartingTree(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

#pragma once

#include "tarpan/records/tree_records.hpp"
#include "tarpan/search/best_trees.hpp"

namespace tarpan {

// Looks for a better tree that takes several moves, of which only the last one pays: a subtree goes
// elsewhere, then its neighbours follow it. Each further move is one near the last. Begins with the
// best tree, which is fitted, and goes on from the best one that has come up since, `mostSteps`
// times in all. Returns whether there is a better tree. It is the best one then.
bool FollowMoves(treeInstance& tr, int mostSteps, bestTreeList& best);

}  // namespace tarpan

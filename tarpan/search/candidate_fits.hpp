#pragma once

#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/search/best_trees.hpp"

namespace tarpan {

// The branches that aren't as they were in a fitted tree.
MovingBranches FindChanges(const treeInstance& tr, const savedTopology& fitted);

// Fits the branch lengths of the best tree, which is then in `tr`.
void FitBestTree(treeInstance& tr, bestTreeList& best);

// Fits the lengths of these trees a little and puts those that beat the tree of the last sweep
// into `best`. `previous` is the likelihood before the sweep. Returns whether there is a better
// one. `rivals`, if any, gets those that are nearly as good, too.
bool AdoptCandidates(treeInstance& tr, const bestTreeList& candidates, double previous,
                     bestTreeList& best, bestTreeList* rivals = nullptr);

}  // namespace tarpan

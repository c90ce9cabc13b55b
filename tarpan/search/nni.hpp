#pragma once

#include <array>
#include <functional>
#include <vector>

#include "tarpan/search/best_trees.hpp"

namespace tarpan {

// Looks at all inner branches that a constraint doesn't keep, from `start` on. The four subtrees
// around each can be joined in three ways; the best one stays. Returns how often that was another
// one than before. `likelihood` is out of date then.
int encapsulateNNIs(treeInstance& tr);

// A better tree can hide behind the lengths of branches that moving a subtree doesn't fit.
// Interchanges of neighbours fit more of them. Returns whether they have made the best tree better.
bool Interchange(treeInstance& tr, bestTreeList& best);

// The three ways around one branch, the present one first. All their branches are fitted.
struct BranchAlternatives {
  std::array<double, 3> likelihoods{};
  std::array<std::vector<double>, 3> siteLikelihoods;  // logarithms by pattern, not weighted
};

// Computes them for all inner branches, each by its end that looks away from `start`. The tree
// keeps its topology.
void CompareNNIs(
    treeInstance& tr,
    const std::function<void(nodeptr p, const BranchAlternatives& alternatives)>& take);

}  // namespace tarpan

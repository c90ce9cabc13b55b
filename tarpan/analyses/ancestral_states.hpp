#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Writes what the data below each inner node, and below the root in the middle of its branch, say
// about the states there: the probability of each state in each column, the likeliest states, and
// the tree with the nodes' numbers. `likelihood` is that of the tree. -f A
void computeAncestralStates(treeInstance& tr, const analysisDef& adef, double likelihood);

}  // namespace tarpan

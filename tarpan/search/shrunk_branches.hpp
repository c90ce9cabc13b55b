#pragma once

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// On a tree that the data speak against, branches shrink to nothing, and the node that they make up
// stays near some of its neighbours, though it would fit better near others: the way there leads
// through worse lengths. Fits the lengths from near each neighbour, and keeps what is better.
// `likelihood` is up to date before and afterwards. Returns whether it has risen.
bool MoveShrunkNodes(treeInstance& tr);

}  // namespace tarpan

#pragma once

#include <cstdio>
#include <random>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Reads a tree of groups, which the search must keep together. Nodes with more than three
// neighbours are resolved by `random`. `constraintGroup` gives each node its
// group: 0 at the top, else the number of its innermost pair of brackets, and -1 to taxa that the
// tree lacks; these stay out of it. Sets `groupSplits`. What can't be read ends the
// run with a message.
void treeReadLenMULT(std::FILE* file, treeInstance& tr, std::mt19937& random);

}  // namespace tarpan

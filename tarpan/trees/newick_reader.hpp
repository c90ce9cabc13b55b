#pragma once

#include <cstdio>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

struct NodeLabels {
  int numbers = 0;  // whole numbers: now the `support` of their branches
  int others = 0;   // left out
};

// Reads the next tree of the file into `tr`. It may lack taxa (`ntips`), but must be binary. A root
// is taken out: its two neighbours are joined, `inputWasRooted` is set, and leftRootNode and
// rightRootNode are the ends of that branch. Branches get the default value, or with `readBranches`
// the length that stands in the file as it is, in all sets. With `readNodeLabels` a root is
// refused. What can't be read ends the run with a message.
NodeLabels ReadTree(std::FILE* file, treeInstance& tr, bool readBranches, bool readNodeLabels);

// Ends the run with a message when the tree in `tr` lacks taxa.
void RequireAllTaxa(const treeInstance& tr);

// The steps that all tree readers share.

// Takes all nodes out of the tree and numbers them as at the start.
void ClearTree(treeInstance& tr);

// The next free inner node, for a subtree that comes next in the file. One more than an unrooted
// tree can have makes the tree a rooted one.
nodeptr TakeInnerNode(std::FILE* file, treeInstance& tr);

// Takes the root out. p is its record without a neighbour. Branch values add up with
// `withReadLengths`. Returns a tip of the tree.
nodeptr uprootTree(treeInstance& tr, nodeptr p, bool withReadLengths, bool withGroups);

}  // namespace tarpan

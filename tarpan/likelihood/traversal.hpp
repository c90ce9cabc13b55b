#pragma once

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Appends the updates that make the vector of p valid as seen from p->back: p itself, and before it
// every node below whose vector looks elsewhere. Turns their flags. Nothing for a tip.
void computeTraversalInfo(nodeptr p, traversalDescriptor& descriptor, int mxtips);
// The same in the tree of one gene (-C).
void computeTraversalInfoMulti(nodeptr p, traversalDescriptor& descriptor, int mxtips, int model);

// Appends one update: p from its children q and r, each with its branch to p. Of these records only
// the numbers and the branch values are read.
void AppendUpdate(const treeNode& p, const treeNode& q, const treeNode& r, int mxtips,
                  traversalDescriptor& descriptor);

// Makes the list for a look at the branch between p and q: it is entry 0, and the vectors of both
// ends that look elsewhere follow. p and q needn't be neighbours.
void ListBranch(nodeptr p, nodeptr q, treeInstance& tr);
void ListBranchMulti(nodeptr p, nodeptr q, treeInstance& tr, int model);

// Makes the list for a tree whose vectors are all out of date: every inner node, looking towards
// the tip p, and the tip's branch as entry 0. With trees of genes each gets its list, from its own
// first tip.
void determineFullTraversal(nodeptr p, treeInstance& tr);

}  // namespace tarpan

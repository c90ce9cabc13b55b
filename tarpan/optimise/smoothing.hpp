#pragma once

#include <span>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// One Newton step on the branch between p and p->back, for every set of branch lengths that hasn't
// converged.
void update(treeInstance& tr, nodeptr p);

// Up to `passes` rounds of `update` on these branches, until none moves. Vectors are left as they
// are.
void SmoothBranches(treeInstance& tr, std::span<const nodeptr> branches, int passes);

// The same for the three branches of p. False, and nothing done, when p is a tip.
bool localSmooth(treeInstance& tr, nodeptr p, int passes);
bool localSmoothMulti(treeInstance& tr, nodeptr p, int passes, int model);

// Up to `passes` rounds over all branches of the tree.
void smoothTree(treeInstance& tr, int passes);

// Optimises all branch lengths in at most 32 x `factor` rounds, then evaluates the tree.
void treeEvaluate(treeInstance& tr, double factor);

}  // namespace tarpan

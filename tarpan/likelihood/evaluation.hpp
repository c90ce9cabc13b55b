#pragma once

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Each of these returns the log likelihood of the tree and leaves it in `likelihood`, and that of
// every partition in `perPartitionLH`. A partition that has no finite value counts as `unlikely`:
// in a trial that is the worst value; a tree that is kept or reported must not have it.

// Looks at the branch between p and p->back, at most one of them a tip. Computes only the vectors
// that don't look at the branch.
double evaluateGeneric(treeInstance& tr, nodeptr p);
// Computes all vectors, towards the tip p.
double evaluateGenericInitrav(treeInstance& tr, nodeptr p);
// As evaluateGeneric; also leaves the log likelihood of each pattern, not weighted, in `perSiteLL`.
// Not with useFastScaling.
double evaluateGenericVector(treeInstance& tr, nodeptr p);
// The tree of one gene alone (-C). Returns its value and leaves `likelihood`.
double evaluateGenericMulti(treeInstance& tr, nodeptr p, int model);

// Adds up the values of the partitions that the threads have left in their shares, and leaves them
// in `perPartitionLH`.
double SumShares(treeInstance& tr);

// Works off the lists of `tr.td` once more and evaluates the partitions that `executeModel` names;
// the others keep their values and don't count. For new parameters on a tree that stays: after
// evaluateGenericInitrav it computes all vectors, after evaluateGeneric at the same branch none.
double EvaluateTraversal(treeInstance& tr);

}  // namespace tarpan

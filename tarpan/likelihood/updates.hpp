#pragma once

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Makes the vectors of p valid as seen from p->back, in the partitions that `executeModel` names. p
// itself is always computed anew, nodes below it only when their vectors look elsewhere: after a
// change below p, ask for the changed node first.
void newviewGeneric(treeInstance& tr, nodeptr p);
// Leaves out the partitions whose branch lengths have converged.
void newviewGenericMasked(treeInstance& tr, nodeptr p);
// In the tree of one gene (-C).
void newviewGenericMulti(treeInstance& tr, nodeptr p, int model);

// Computes every vector of the tree anew, all looking towards the tip p.
void onlyInitrav(treeInstance& tr, nodeptr p);

// Lets threads that have become free take part in the jobs for this tree. Its vectors have to be
// valid, and they are so afterwards.
void ShareWithFreeThreads(treeInstance& tr);

// The part of one thread in an update: works off the lists of `tr.td` on its own sites. Its vectors
// may remain unfinished: then other updates can use them, but nothing else.
void newviewIterative(const treeInstance& tr, SiteShare& share);
// The same before a look at the branches that begin the lists: finishes the vectors of their ends.
void UpdateBranchEnds(const treeInstance& tr, SiteShare& share);
// Finishes the vector of a node in one partition.
void FinishVector(const treeInstance& tr, SiteShare& share, int model, int node);

}  // namespace tarpan

#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The search for the best tree, from the tree in `tr` on. Also fits the model. Returns how far its
// fast sweeps moved subtrees.
//
// Cheap steps come first, and after each better tree the nearest moves are tried again:
// - Fast cycles score moves roughly. They do most of the work in a third of the time.
// - Thorough cycles fit the branches at the best places, near ones first: another third.
// - Interchanges around the inner branches fit more of them: a twentieth.
// - Some trees are two moves away, and the first one makes the tree worse. With few taxa the search
//   goes on from some that are nearly as good: a third. With many it does so from all that one move
//   makes, but only to near places: less than a tenth.
// - Where partitions have their own lengths, searches of few taxa do both. They also fit the model
//   to the trees that are nearly as good: a third more.
// - Where the data speak against a constraint, there are other ways out of dead ends. They take
//   longer than all the rest.
// ChooseEffort says which data go without some of this.
int computeBIGRAPID(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

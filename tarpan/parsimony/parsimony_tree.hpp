#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Builds a tree with few changes: the taxa are added in random order, each where it costs least,
// then subtrees move as long as that saves changes. Counts the columns with their present weights
// (`patternWeight`). Branch lengths get their default. `start` is taxon 1.
void makeParsimonyTree(treeInstance& tr, const analysisDef& adef);

// The same from the tree in `tr`, which lacks taxa. With a constraint (`constrained`, `grouped`)
// the result keeps to it.
void makeParsimonyTreeIncomplete(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"
#include "tarpan/search/saved_trees.hpp"

namespace tarpan {

// Rapid bootstraps (-x): all replicates share one model, and most of them start from the tree of
// the one before. Their trees go to the bootstrap file. The data of `tr` are the alignment again.
struct RapidBootstrapTrees {
  topologyList trees;  // every fifth one, from the first on
  int replicates;
};
RapidBootstrapTrees RunRapidBootstraps(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

#pragma once

#include <string>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Both fit the model to the first tree of the file, and to the others only their branch lengths.

// -f n: lists the likelihoods of all trees, and writes the trees with their lengths.
void computeAllLHs(treeInstance& tr, const analysisDef& adef, const std::string& treeSetFileName);

// -f g: writes the log likelihood of every column under every tree.
void computePerSiteLLs(treeInstance& tr, const analysisDef& adef,
                       const std::string& treeSetFileName);

}  // namespace tarpan

#pragma once

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Improves the given tree until no way to join the four subtrees around a branch beats the present
// one, then writes it with supports (-f J). The support of a branch is the share of resampled
// alignments that favour one of the three ways less clearly than the alignment favours this one.
void shSupports(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan

#pragma once

#include <span>
#include <vector>

#include "tarpan/parsimony/packed_sites.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Adds these taxa to the tree, one after the other, each to the first branch where it costs least.
// Subtrees that need no change aren't entered. All sets are up to date, before and afterwards.
void stepwiseAddition(treeInstance& tr, std::vector<PackedBlock>& blocks,
                      std::span<const int> taxa);

}  // namespace tarpan

#pragma once

#include <vector>

#include "tarpan/parsimony/packed_sites.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Moves subtrees to where they save changes, up to 20 nodes away, until no move saves one. Keeps to
// the constraint that `tr` names. All sets are up to date, before and afterwards.
void MoveSubtrees(treeInstance& tr, std::vector<PackedBlock>& blocks);

}  // namespace tarpan

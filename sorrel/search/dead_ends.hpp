#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Looks for a better tree than the one that a search has ended at, beyond what single moves reach.
// Only on small data, where many trees are nearly equal and it takes a fraction of a second.
void LeaveDeadEnds(Phylo_Tree& tree);

}  // namespace sorrel

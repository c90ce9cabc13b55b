#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Looks for a better tree than the one that a search has ended at, beyond what single moves reach.
// Not on large data, where a try would take longer than a few seconds.
void LeaveDeadEnds(Phylo_Tree& tree);

}  // namespace sorrel

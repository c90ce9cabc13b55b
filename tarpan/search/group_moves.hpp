#pragma once

#include "tarpan/search/best_trees.hpp"

namespace tarpan {

// Moves each group that the constraint holds together to another place and attaches it there by
// another of its branches. A series of ordinary moves would pass much worse trees on that way.
// `list` gets the best tree of each group, though all may be worse than the one in `tr`, which
// stays as it is.
void ListMovedGroups(treeInstance& tr, bestTreeList& list);

}  // namespace tarpan

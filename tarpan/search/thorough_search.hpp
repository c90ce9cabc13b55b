#pragma once

#include "tarpan/search/spr_moves.hpp"

namespace tarpan {

// One sweep over all subtrees, for the last improvements of a good tree. After each move the
// branches around it are fitted, and the move stays unless the tree is worse then. So a subtree may
// also move to a place that was no better when it was tried.
void treeOptimizeThorough(treeInstance& tr, sprState& state, int lo, int hi);

}  // namespace tarpan

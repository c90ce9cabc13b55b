#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// After a change of branch lengths in a clock tree that keeps its topology: the relaxed clocks of
// the tree keep the rate of every branch and the events in their places, relative to the length.
// Adds what that means for the proposal ratio; aborts when an effective length gets out of range.
void KeepBranchRates(Try& attempt, const Param& brlens);

// The same after exchanges of subtrees, but independent branch rates follow the lengths: each
// branch keeps its effective length.
void KeepEventPlaces(Try& attempt, const Param& brlens);

// After a subtree moved, with the node above it, away from its sibling: the events of all branches
// but its own stay where they are on the tree.
void MoveEvents(Try& attempt, const Param& brlens, const TreeNode& subtree,
                const TreeNode& formerSibling);

}  // namespace kestrel

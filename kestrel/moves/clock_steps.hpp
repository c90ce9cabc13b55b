#pragma once

#include "kestrel/moves/value_steps.hpp"
#include "kestrel/records/calibration.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// The steps from which proposals on clock trees are made. Branch lengths follow the depths. Renew
// the down passes when the tree is whole again, then let the relaxed clocks follow:
// KeepBranchRates, KeepEventPlaces or MoveEvents (relaxed_lengths.hpp).

// Of the node and the branches around it.
void SetDepth(TreeNode& node, KesFlt depth);

// Two subtrees, neither within the other, change places.
void Exchange(TreeNode& subtree, TreeNode& other);

// Takes a subtree out of the tree, together with the node above it, to which it stays linked; its
// former sibling is linked to the rest. Attach puts both on the branch above `place`, where the
// node gets this depth.
void Detach(TreeNode& subtree);
void Attach(TreeNode& subtree, TreeNode& place, KesFlt depth);

// Whether proposals may change the depth of a node: not of undated tips, nor where an age is fixed.
bool HasFreeDepth(const TreeNode& node, const Param& brlens);
Range AllowedAges(const Calibration& calibration);

}  // namespace kestrel

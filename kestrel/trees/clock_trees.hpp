#pragma once

#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

Status InitClockBrlens(BinaryTree& tree);  // start depths and lengths from the node levels
void SetNodeDepths(BinaryTree& tree);      // from the branch lengths
void SetClockBrlens(BinaryTree& tree);     // from the depths
// Rescales a clock tree. ERROR without a message when it isn't one or has no height.
Status ResetRootHeight(BinaryTree& tree, KesFlt height);
bool IsClockSatisfied(const BinaryTree& tree, KesFlt tolerance);  // reports each tip that is off

// Outside of runs every node of a calibrated tree has its age. Proposals keep depths only.
void SetNodeAges(BinaryTree& tree, KesFlt clockRate);  // from the depths
void SetDatedNodeAges(const Param& param, int slot, int copy);
bool SetTreeNodeAges(const Param& param, int slot, int copy);  // NO when a calibration is broken
// Whether a dated node can have this age; says if not.
bool MeetsCalibration(const TreeNode& node, KesFlt age);

// The dated subtree of a node: its descendants down to the nearest dated nodes and tips.
int NumDatedTips(const TreeNode* node);
void MarkDatedSubtree(TreeNode* node);
std::vector<TreeNode*> GetDatedNodes(TreeNode* node);
std::vector<KesFlt> GetDatedNodeDepths(const TreeNode* node);  // the node's, then its terminals'

}  // namespace kestrel

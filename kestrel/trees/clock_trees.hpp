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

// Ages from depths, or depths and lengths from ages, whichever the tree keeps.
void UpdateTreeWithClockrate(BinaryTree& tree, KesFlt clockRate);
void SetDatedNodeAges(const Param& param, int chain, int state);
bool SetTreeNodeAges(const Param& param, int chain, int state);  // NO when a calibration is broken
bool MeetsCalibration(const TreeNode& node);  // whether a dated node's age does; says if not

// The dated subtree of a node: its descendants down to the nearest dated nodes and tips.
int NumDatedTips(const TreeNode* node);
void MarkDatedSubtree(TreeNode* node);
std::vector<TreeNode*> GetDatedNodes(TreeNode* node);
std::vector<KesFlt> GetDatedNodeDepths(const TreeNode* node);  // the node's, then its terminals'

}  // namespace kestrel

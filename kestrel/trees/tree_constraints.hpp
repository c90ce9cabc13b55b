#pragma once

#include <span>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

void AllocateTreePartitions(BinaryTree& tree);  // makes and fills split space
void ResetTreePartitions(BinaryTree& tree);     // fills it again
void FreeTreePartitions(BinaryTree& tree);

Status CheckSetConstraints(BinaryTree& tree);  // locks the node of every active hard constraint
Status CheckConstraints(BinaryTree& tree);     // ERROR when a lock is wrong

// For random resolution: the list holds constraints by number.
void PruneActiveConstraints(std::span<const BitsLong> split, std::vector<int>& list, bool isRooted);
// Position in the list of the first constraint that a node with this split breaks, -1 for none.
int ViolatedConstraint(std::span<const BitsLong> split, std::span<const int> list, bool isRooted);

// Puts the candidates that may be joined with `node` first; gives their number.
int ConstraintAllowedSet(const PolyNode& node, std::span<PolyNode*> candidates,
                         std::span<const int> list, bool isRooted);

int NumConstrainedTips(const TreeNode* node);  // terminals down to the nearest locked nodes
// Numbers the clusters between dated nodes in `x`, from nClusters on.
void ColorClusters(TreeNode* node, int& nClusters);

}  // namespace kestrel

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

// The constraints that apply to a tree, by number: the hard ones and the others.
std::vector<int> HardConstraints(const BinaryTree& tree);
std::vector<int> OtherConstraints(const BinaryTree& tree);

// The tips below the node that has the taxa of a constraint to itself. In an unrooted tree, which
// is rooted at the outgroup, these may be all the others.
std::span<const BitsLong> ConstraintSplit(int constraint, bool isRooted);

Status CheckSetConstraints(BinaryTree& tree);     // locks the node of every active hard constraint
Status CheckConstraints(const BinaryTree& tree);  // ERROR when a lock is wrong

// The date of the node that a hard constraint locks: its own, or that of another with the same
// included taxa. Null for none.
const Calibration* DateOf(const BinaryTree& tree, int constraint);
// ERROR, after a message, when a node has two different ones.
Status CheckDates(const BinaryTree& tree);

// Says that the constraint can't hold together with the hard one; -1 stands for the whole tree.
Status RefuseIncompatible(int hardConstraint, int constraint);

// For random resolution: the list holds partial and negative constraints by number. Those that hold
// in every tree with this node leave it.
void PruneActiveConstraints(std::span<const BitsLong> split, std::vector<int>& list, bool isRooted);
// Position in the list of the first constraint that a node with this split breaks, -1 for none.
int ViolatedConstraint(std::span<const BitsLong> split, std::span<const int> list, bool isRooted);

// Puts the candidates that may be joined with `node` first; gives their number.
int ConstraintAllowedSet(const PolyNode& node, std::span<PolyNode*> candidates,
                         std::span<const int> list, bool isRooted);

int NumConstrainedTips(const TreeNode* node);  // terminals down to the nearest locked nodes
// Numbers the clusters between locked nodes in `x`, from nClusters + 1 on.
void ColorClusters(TreeNode* node, int& nClusters);

}  // namespace kestrel

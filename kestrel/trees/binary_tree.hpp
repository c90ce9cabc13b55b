#pragma once

#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

TreePtr AllocateTree(int numTaxa);                      // room for 2 * numTaxa nodes, none in use
TreePtr AllocateFixedTree(int numTaxa, bool isRooted);  // the nodes of the layout, not linked yet
void FreeTree(TreePtr& tree);                           // leaves the caller's pointer null

// Renews both down passes after a change of links.
void GetDownPass(BinaryTree& tree);

// Everything but links and memIndex.
void CopyTreeNodes(TreeNode& to, const TreeNode& from);
void ResetTreeNode(TreeNode& node);

// An unrooted tree gets the tip with this index as its root. ERROR when there is none.
Status MoveCalculationRoot(BinaryTree& tree, int tipIndex);

// Children before their ancestor. The root has no branch, nor has the real root of a rooted tree.
std::span<TreeNode* const> NodesWithBranch(const BinaryTree& tree);

KesFlt TreeLen(const BinaryTree& tree);
void InitBrlens(BinaryTree& tree, KesFlt length);  // every branch that has a length gets this one

int Dex(const TreeNode* node);  // its index, -1 for none
void Mark(TreeNode* node);      // the node and all below it
void Unmark(TreeNode* node);
int NrSubTreeLevels(const TreeNode* node);  // 0 for a tip, -1 for none

}  // namespace kestrel

#pragma once

#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// Nodes with their links and values, for whoever looks for a fault.
void PrintNodes(const BinaryTree& tree);
void ShowNodes(const TreeNode* node, int indent, bool showDepth);  // with all below it
void PrintPolyNodes(const PolyTree& tree);
void ShowPolyNodes(const PolyTree& tree);

}  // namespace kestrel

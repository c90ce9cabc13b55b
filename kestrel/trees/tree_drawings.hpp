#pragma once

#include <cstdio>
#include <string>

#include "kestrel/base/types.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

void ShowTree(const BinaryTree& tree);
// A cladogram and a phylogram with a scale, `screenWidth` characters wide. They go to the file, and
// to the screen where it is null.
void ShowConTree(std::FILE* file, PolyTree& tree, int screenWidth, bool showSupport);
void ShowConPhylogram(std::FILE* file, PolyTree& tree, int screenWidth);
// What stands at a tip, at most maxLength characters.
std::string Label(const PolyNode& node, bool addIndex, int maxLength);

// Listings of nodes and links.
void PrintNodes(const BinaryTree& tree);
void ShowNodes(const TreeNode* node, int indent, bool showDepth);
void PrintPolyNodes(const PolyTree& tree);
void ShowPolyNodes(const PolyTree& tree);

}  // namespace kestrel

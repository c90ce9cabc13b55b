#pragma once

#include <span>
#include <string_view>

#include "kestrel/base/types.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// Nodes of two trees correspond when their indices are equal.
Status CopyToTreeFromPolyTree(BinaryTree& tree, const PolyTree& poly);  // fully resolved
void CopyToSpeciesTreeFromPolyTree(BinaryTree& tree, const PolyTree& poly);
void CopyToTreeFromTree(BinaryTree& to, const BinaryTree& from);

void ResetTopologyFromTree(BinaryTree& to, const BinaryTree& from);
Status ResetTopologyFromPolyTree(BinaryTree& tree, const PolyTree& poly);
Status ResetBrlensFromTree(BinaryTree& to, const BinaryTree& from);  // of the same topology
void ResetTopology(BinaryTree& tree, std::string_view newick);       // tips are numbers from 1

Status LabelTree(BinaryTree& tree, std::span<const std::string_view> names);  // names by tip index

}  // namespace kestrel

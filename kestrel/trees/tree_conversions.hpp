#pragma once

#include <span>
#include <string_view>

#include "kestrel/base/types.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// Nodes of two trees correspond when their indices are equal. An ERROR without a message here is
// for the caller to explain.

// From a tree without polytomies, which may get another root on the way. ERROR after a message when
// it has other tips or another rootedness than `tree`.
Status CopyToTreeFromPolyTree(BinaryTree& tree, PolyTree& poly);
void CopyToSpeciesTreeFromPolyTree(BinaryTree& tree, const PolyTree& poly);
void CopyToTreeFromTree(BinaryTree& to, const BinaryTree& from);

void ResetTopologyFromTree(BinaryTree& to, const BinaryTree& from);
Status ResetTopologyFromPolyTree(BinaryTree& tree, const PolyTree& poly);  // without message
Status ResetBrlensFromTree(BinaryTree& to, const BinaryTree& from);        // ERROR: other topology

Status LabelTree(BinaryTree& tree, std::span<const std::string_view> names);  // names by tip index

}  // namespace kestrel

#pragma once

#include <span>
#include <string>

#include "kestrel/base/types.hpp"
#include "kestrel/records/poly_tree.hpp"

namespace kestrel {

Status PrunePolyTree(PolyTree& tree);  // removes the taxa that are deleted from the analysis
void ResetTipIndices(PolyTree& tree);  // tips get the numbers of the included taxa
// Tips are numbered in the order of these names; those that aren't among them follow.
void ResetTipIndices(PolyTree& tree, std::span<const std::string> names);
// The first tip with another name than these, null when there is none.
const PolyNode* FindForeignTip(const PolyTree& tree, std::span<const std::string> names);
void ResetIntNodeIndices(PolyTree& tree);
void OrderTips(PolyTree& tree);  // children by their smallest tip

// Roots an unrooted tree at the ancestor of this tip. ERROR when there is none.
Status MovePolyCalculationRoot(PolyTree& tree, int outgroup);
// A root with two children becomes one with three. ERROR when it already has more than two.
Status Deroot(PolyTree& tree);

}  // namespace kestrel

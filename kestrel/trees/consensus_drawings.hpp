#pragma once

#include <cstdio>
#include <string>

#include "kestrel/records/poly_tree.hpp"

namespace kestrel {

// A cladogram and a phylogram with a scale, `screenWidth` characters wide. They go to the file, and
// to the screen where it is null. A cladogram that is too deep comes in parts.
void ShowConTree(std::FILE* file, const PolyTree& tree, int screenWidth, bool showSupport);
// Nodes stand at their ages, or depths in a clock tree without a clock rate, else at the sum of
// their branch lengths.
void ShowConPhylogram(std::FILE* file, const PolyTree& tree, int screenWidth);

// What stands at a tip: its name and, with addIndex, its number, cut to maxLength characters. The
// number is that of the taxon, unless translateTable says that the tree's names are others.
std::string Label(const PolyNode& node, bool addIndex, int maxLength);

}  // namespace kestrel

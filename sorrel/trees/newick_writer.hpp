#pragma once

#include <cstdio>
#include <string>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// The tree as Newick text, with lengths over all sites and the supports that the tree asks for.
std::string Write_Tree(Phylo_Tree& tree);

// Writes the text of the tree as a line.
void Print_Tree(std::FILE* stream, Phylo_Tree& tree);

}  // namespace sorrel

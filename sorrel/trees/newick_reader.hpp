#pragma once

#include <cstdio>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// The next tree of a file; null when no '(' follows.
std::unique_ptr<Phylo_Tree> Read_Tree_File(std::FILE* stream);

// The tree that a text describes. A root is removed, and nodes with more than three neighbours are
// resolved. The run ends when the text isn't a tree of at least three tips.
std::unique_ptr<Phylo_Tree> Read_Tree(std::string_view text);

// The tip names of every tree that Read_Tree_File would find from here on. The stream is at its
// start afterwards.
std::vector<std::vector<std::string>> TipNamesOfTrees(std::FILE* stream);

}  // namespace sorrel

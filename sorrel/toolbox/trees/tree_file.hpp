#pragma once

#include <cstdio>
#include <memory>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// The next tree of a file; null when no '(' follows.
std::unique_ptr<Phylo_Tree> Read_Tree_File(std::FILE* stream);

}  // namespace sorrel

#pragma once

#include <cstdio>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Writes the likelihood of every site: a table, or one line when the search is traced.
void Print_Site_Lk(Phylo_Tree& tree, std::FILE* stream);

}  // namespace sorrel

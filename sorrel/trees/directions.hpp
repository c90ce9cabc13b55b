#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Fills the tree's `dir_table`: which slot of a node leads to another node.
void Fill_Dir_Table(Phylo_Tree& tree);

}  // namespace sorrel

#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Makes a linked tree ready for likelihoods and searches. The topology stays.
void Prepare_Tree_For_Lk(Phylo_Tree& tree);

}  // namespace sorrel

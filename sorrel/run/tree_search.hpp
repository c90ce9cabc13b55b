#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Improves a prepared tree in the way that the settings ask for: by a search, or on its topology,
// or not at all.
void ImproveTree(Phylo_Tree& tree);

// Runs the searches by interchanges and by regrafts from the same tree and keeps the better result.
void Best_Of_NNI_And_SPR(Phylo_Tree& tree);

}  // namespace sorrel

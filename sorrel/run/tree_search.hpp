#pragma once

#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Improves a prepared tree in the way that the settings ask for: by a search, or on its topology,
// or not at all. On its topology it gets no worse than with the `given` lengths over all sites, if
// there are any.
void ImproveTree(Phylo_Tree& tree, const std::vector<double>& given = {});

// Runs the searches by interchanges and by regrafts from the same tree and keeps the better result.
void Best_Of_NNI_And_SPR(Phylo_Tree& tree);

// A search with more care than a replicate needs. `isGiven`: the tree is the user's, and isn't left
// for a worse one.
void SearchThoroughly(Phylo_Tree& tree, bool isGiven);

}  // namespace sorrel

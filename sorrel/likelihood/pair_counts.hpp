#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Fills the tree's `triplet_work.pair_counts` with the expected numbers of sites that have each
// pair of states at the two ends of an edge, for each rate class. Both sides of the edge must be
// valid.
void CountStatePairs(Phylo_Edge* edge, Phylo_Tree& tree);

}  // namespace sorrel

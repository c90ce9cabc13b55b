#pragma once

#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// The expected numbers of sites that have each pair of states at the two ends of an edge: rate
// class, state at the left end, state at the right end. Both sides of the edge must be valid.
std::vector<double> CountStatePairs(Phylo_Edge* edge, Phylo_Tree& tree);

}  // namespace sorrel

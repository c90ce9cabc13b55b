#pragma once

#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Edges can have rates of their own: the model's branch-rate classes, each with a rate and a
// probability. The lengths are what they were before when these return.

// The probability of each class for an edge, given the data. Both sides of the edge must be valid.
std::vector<double> Post_Prob_Rates_At_Given_Edge(Phylo_Edge* b, Phylo_Tree& tree);

// The log-likelihood of the tree when every edge has its most probable rate.
double Lk_With_MAP_Branch_Rates(Phylo_Tree& tree);

}  // namespace sorrel

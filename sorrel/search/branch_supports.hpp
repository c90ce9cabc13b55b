#pragma once

#include <array>
#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Computes the support of every internal edge and locks the topology.
void aLRT(Phylo_Tree& tree);

// The parametric support of a likelihood-ratio statistic.
double Statistics_To_Probabilities(double x);

// How much higher the log-likelihood of each pattern is in the two other arrangements at an edge.
using PatternGains = std::vector<std::array<double, 2>>;

// The SH-like supports of some edges. All are tested with the same samples of sites.
std::vector<double> Statistics_To_SH(const std::vector<PatternGains>& edges,
                                     const Compressed_Align& data);

}  // namespace sorrel

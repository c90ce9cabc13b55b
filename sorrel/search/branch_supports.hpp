#pragma once

#include <array>
#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// The parametric support of a likelihood-ratio statistic.
double Statistics_To_Probabilities(double x);

// How much higher the log-likelihood of each pattern is in the two other arrangements at an edge.
using PatternGains = std::vector<std::array<double, 2>>;

// The SH-like supports of some edges. All are tested with the same samples of sites.
std::vector<double> Statistics_To_SH(const std::vector<PatternGains>& edges,
                                     const Compressed_Align& data);

// What a kind of support is, and how the program speaks of it.
struct SupportTest {
  // The support is the smaller of what these two say; either can be missing.
  double (*ofStatistic)(double likelihoodRatio);
  std::vector<double> (*ofSites)(const std::vector<PatternGains>& edges,
                                 const Compressed_Align& data);
  const char* inMenu;
  const char* inReport;      // on the settings, before a run
  const char* inStatistics;  // at the end of the statistics file
  const char* inHelp;        // null: the menu leaves it out as well
};
extern const std::array<SupportTest, kSupportTestCount> kSupportTests;  // by kind

// Computes the support of every internal edge and locks the topology.
void aLRT(Phylo_Tree& tree);

}  // namespace sorrel

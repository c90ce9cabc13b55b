#pragma once

#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// What the sites are expected to have gone through, given the tree and the model: the states at the
// ends of each edge, the states at the nodes, and how many sites are invariable. The log-likelihood
// of that history has the same slopes as that of the tree, by lengths and by parameters, but takes
// no pass over the sites. It bends more.
class ExpectedHistory {
 public:
  // Both sides of every edge are valid.
  explicit ExpectedHistory(Phylo_Tree& tree);

  // With the lengths and parameters as they are now.
  double LnL() const;

  // The part of one edge in it.
  double LnLOfEdge(const Phylo_Edge& edge) const;

 private:
  void CountStates(const Phylo_Edge& edge, const std::vector<double>& siteWeights);

  Phylo_Tree& tree_;
  std::vector<std::vector<double>> changes_;  // by edge: class, state at the left and right end
  std::vector<double> innerStates_;           // states at all inner nodes together
  std::vector<double> invariableStates_;
  double variableSites_ = 0.0;
};

}  // namespace sorrel

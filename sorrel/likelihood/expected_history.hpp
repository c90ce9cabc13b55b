#pragma once

#include <span>
#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// What the sites are expected to have gone through, given the tree and the model: how often each
// state became each other one, how long it stayed, and how many sites are invariable. The
// log-likelihood of that history has the same slopes as that of the tree, by lengths and by
// parameters, but takes no pass over the sites. It bends more.
class ExpectedHistory {
 public:
  // Both sides of every edge are valid.
  explicit ExpectedHistory(Phylo_Tree& tree);

  // With the lengths and parameters as they are now, up to a constant.
  double LnL() const;

  // The part of one edge in it.
  double LnLOfEdge(const Phylo_Edge& edge) const;

 private:
  // A rate class on an edge.
  struct Passage {
    double length;
    double changes;
    double departures;  // the changes that this length lets expect after those states
  };

  void AddEdge(const Phylo_Edge& edge, const std::vector<double>& siteWeights);
  void AddPassage(double length, std::span<const double> slopes);

  Phylo_Tree& tree_;
  std::vector<Passage> passages_;  // class by class, for each edge
  std::vector<double> events_;     // how often a state became another; on the diagonal: its time
  // Every edge has a history of its own, from its left end on, that starts with the frequency of a
  // state. Joining three of them at an inner node takes that of its state away twice.
  std::vector<double> startStates_;
  std::vector<double> invariableStates_;
  double variableSites_ = 0.0;
};

}  // namespace sorrel

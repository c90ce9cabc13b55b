#pragma once

#include <utility>
#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Average distances between the subtrees of a tree. The average is balanced: the two halves of a
// subtree count the same, whatever their size.
class SubtreeDistances {
 public:
  // `taxa` holds the distances between the tips.
  explicit SubtreeDistances(std::vector<std::vector<double>> taxa) : taxa_(std::move(taxa)) {}

  // Follows a change of the topology.
  void Refresh(const Phylo_Tree& tree);

  // Between the subtrees that begin at two nodes and lead away from one another.
  double Between(const Phylo_Node* x, const Phylo_Node* y) const { return table_[x->num][y->num]; }

  // Between the two halves of the subtree that begins at `x` and leads away from its neighbour
  // `from`; 0 for a tip.
  double Within(const Phylo_Node* x, const Phylo_Node* from) const;

 private:
  void PostOrder_v(const Phylo_Node* v, const Phylo_Node* up);
  void PostOrder_w(const Phylo_Node* v, const Phylo_Node* up, const Phylo_Node* w,
                   const Phylo_Node* from);
  // The mean of the distances from `w` to the halves of the subtree at `v`.
  double MeanOverHalves(const Phylo_Node* v, const Phylo_Node* from, const Phylo_Node* w) const;

  std::vector<std::vector<double>> taxa_;
  std::vector<std::vector<double>> table_;
};

}  // namespace sorrel

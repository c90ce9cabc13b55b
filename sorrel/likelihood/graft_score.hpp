#pragma once

#include "common/aligned_vector.hpp"
#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// The likelihood of a tree in which a subtree hangs now here, now there. What the subtree says
// about the node that it hangs from is computed once.
class GraftScore {
 public:
  // `node` hangs the subtree, which lies behind its slot `slot`, into the tree.
  GraftScore(Phylo_Node* node, int slot, Phylo_Tree& tree);

  // The log-likelihood with the node where it is now. The sides behind its other two edges must be
  // valid.
  double Evaluate();

 private:
  void MixInvariableSites();

  Phylo_Tree& tree_;
  Phylo_Node* node_;
  int slot_;
  common::AlignedVector<double> subtree_;  // weighted by the frequencies and class probabilities
  common::AlignedVector<double> subtreeScale_;
  common::AlignedVector<double> values_;
  common::AlignedVector<double> scale_;
};

}  // namespace sorrel

#pragma once

#include <span>
#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Half of a branch with these values: the values of either part when a node comes into its middle.
std::vector<double> HalveBranch(std::span<const double> z);

// Scores a subtree in many branches of the tree that it was cut off from. The vectors of that tree
// go on looking towards the branch where the walk begins: what lies on the near side of another
// one has its vector in a spare node. Not with trees of single genes (-C).
class InsertionWalk {
 public:
  // Walks into what lies behind `start`, seen from start->back. `subtree` is the upper record of
  // what is inserted; its branch keeps its length.
  InsertionWalk(treeInstance& tr, nodeptr start, nodeptr subtree);

  // Goes to the branch between q and q->back, with `distance` nodes between it and that of `start`.
  // Of the branches one node nearer, the last one that was visited has to be next to it.
  void GoTo(nodeptr q, int distance);
  // The log likelihood of the tree with the subtree in the middle of this branch. Also leaves it in
  // `likelihood`.
  double Score();

 private:
  treeNode NearSide(std::size_t distance) const;
  void ListNearSide(std::size_t distance);
  void GraftShare(std::span<const double> half, SiteShare& share) const;

  treeInstance& tr_;
  nodeptr subtree_;
  bool hasKernels_;            // for every partition: no vector is made for the inserted node
  bool isPrepared_ = false;    // then the threads have the subtree in their buffers
  std::vector<nodeptr> path_;  // the far ends of the branches from that of `start` on
  std::size_t computed_ = 0;   // up to this distance their near sides have their vectors
};

}  // namespace tarpan

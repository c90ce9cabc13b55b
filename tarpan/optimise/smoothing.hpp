#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The branches that a fit still has to visit: one rests once neither it nor a neighbour moves.
class MovingBranches {
 public:
  // None, or all branches of the tree.
  MovingBranches(const treeInstance& tr, bool all)
      : nodes_(tr.storage.nodes.data()), moves_(tr.storage.nodes.size(), all) {}

  // Adds the branch of p with those next to it.
  void Add(nodeptr p);
  // Takes the branch of p out. Returns whether it was there.
  bool Take(nodeptr p);

 private:
  const treeNode* nodes_;
  std::vector<std::uint8_t> moves_;  // by the place of a branch's ends among the nodes
};

inline constexpr double kSmallestMove = 0.00001;  // of a branch value; less counts as none

// Up to `passes` rounds of one Newton step on each of these branches, until none moves that far.
// Vectors are left as they are.
void SmoothBranches(treeInstance& tr, std::span<const nodeptr> branches, int passes,
                    double smallestMove = kSmallestMove);

// The same for the three branches of p. False, and nothing done, when p is a tip.
bool localSmooth(treeInstance& tr, nodeptr p, int passes, double smallestMove = kSmallestMove);
bool localSmoothMulti(treeInstance& tr, nodeptr p, int passes, int model);

// Up to `passes` rounds over all branches of the tree.
void smoothTree(treeInstance& tr, int passes);

// Optimises all branch lengths in at most 32 x `factor` rounds, then evaluates the tree.
void treeEvaluate(treeInstance& tr, double factor);

// Up to `passes` rounds over the branches that move, until there are none.
void SmoothMoving(treeInstance& tr, MovingBranches& moving, int passes,
                  double smallestMove = kSmallestMove);

}  // namespace tarpan

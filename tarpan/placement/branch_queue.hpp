#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "tarpan/placement/insertion.hpp"
#include "tarpan/placement/midpoint_scores.hpp"

namespace tarpan {

// Tries queries on the branches of the reference tree, with all threads on different branches.
// Needs memory for some of the branches at a time, and for the results.
class BranchQueue {
 public:
  BranchQueue(treeInstance& tr, const referenceTree& reference);

  // How the taxa fit, on one branch after the other. When `candidates` is less than the number of
  // branches, only so many are tried for each taxon: those with the best scores at their middle.
  std::vector<queryPlacement> Place(std::span<const int> taxa, int candidates);

  // Tries the taxon on every branch. take(thread, branch, siteLogs) gets the log likelihood of each
  // pattern then, not weighted. Each thread comes with branches in increasing order.
  using SiteLogTaker =
      std::function<void(int thread, int branch, std::span<const double> siteLogs)>;
  void InsertEverywhere(int taxon, const SiteLogTaker& take);

 private:
  // Of one thread.
  struct Room {
    MidpointScores middle;
    BranchInsertion insertion;
  };
  // Some queries on a branch: those from `first` to `last`.
  struct Item {
    int branch, first, last;
    const BranchEnd& left;
    const BranchEnd& right;
  };
  void RunItems(int queries, const std::function<void(int thread, const Item& item)>& work);
  std::vector<std::uint8_t> ChooseBranches(const std::vector<QuerySites>& queries, int candidates);

  treeInstance& tr_;
  const referenceTree& reference_;
  WholeAlignment alignment_;
  EndVectors ends_;
  std::vector<Room> rooms_;
};

}  // namespace tarpan

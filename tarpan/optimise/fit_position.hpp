#pragma once

#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The log likelihoods of those parts of the data that have nothing in common but the tree: the
// partitions, when they have their own branch lengths, else all data together.
std::vector<double> LikelihoodsOfParts(const treeInstance& tr);

// Where a fit stands: branch lengths and parameters. The fit of each part can be judged and put
// back on its own.
class FitPosition {
 public:
  explicit FitPosition(const treeInstance& tr);

  const std::vector<double>& Likelihoods() const { return likelihoods_; }  // of the parts

  // Whether the branch lengths and the rates among sites are the same as here, or differ by less
  // than the data can tell. A fit that has come so close will end here.
  bool IsNear(const treeInstance& tr) const;

  // Goes on in the direction in which the tree has come from here, each part for as long as it gets
  // better. Lengths and parameters can stand in for each other, so that one at a time they move
  // slowly. All vectors and `likelihood` are up to date, before and afterwards.
  void GoOn(treeInstance& tr) const;

  // Puts those parts of the tree back here that were better here, and evaluates it.
  void RestoreBetter(treeInstance& tr) const;

  // Puts the whole tree back here and evaluates it.
  void Restore(treeInstance& tr) const;

 private:
  struct PartitionPosition {
    std::vector<double> substitutionRates;
    double alpha;
    double invariantProportion;
  };
  // Of each part: -1 is here, 0 is `now`, and more lies beyond.
  using Distances = std::vector<double>;

  void Set(treeInstance& tr, const FitPosition& now, const Distances& distances) const;

  std::vector<double> likelihoods_;
  std::vector<double> z_;
  std::vector<PartitionPosition> partitions_;
};

}  // namespace tarpan

#pragma once

#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Where a fit stands: branch lengths and parameters.
class FitPosition {
 public:
  explicit FitPosition(const treeInstance& tr);

  // Goes on in the direction in which the tree has come from here, for as long as it gets better.
  // Lengths and parameters can stand in for each other, so that one at a time they move slowly. All
  // vectors and `likelihood` are up to date, before and afterwards.
  void GoOn(treeInstance& tr) const;

  // Puts the tree back here and evaluates it.
  void Restore(treeInstance& tr) const { Set(tr, *this, 0.0); }

 private:
  struct PartitionPosition {
    std::vector<double> substitutionRates;
    double alpha;
    double invariantProportion;
  };

  double Set(treeInstance& tr, const FitPosition& now, double distance) const;

  std::vector<double> z_;
  std::vector<PartitionPosition> partitions_;
};

}  // namespace tarpan

#pragma once

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Newton's search for the best value of one branch. The caller computes the derivatives of the log
// likelihood by the logarithm of the branch value, wherever the search wants them.
class BranchSearch {
 public:
  BranchSearch(double start, int steps, double min = zmin)
      : value_(start), min_(min), stepsLeft_(steps) {
    BeginStep();
  }

  bool IsDone() const { return done_; }
  // Within [min, zmax].
  double Value() const { return value_; }
  void Take(double first, double second);

 private:
  void BeginStep();

  double value_, min_, previous_ = 0.0, smallestChange_ = 0.0;
  int stepsLeft_;
  bool done_ = false;
};

}  // namespace tarpan

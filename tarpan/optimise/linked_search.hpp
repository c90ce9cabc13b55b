#pragma once

#include <functional>
#include <span>
#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The partitions that share one value of a parameter.
using linkedGroup = std::vector<int>;

// A number in the model of each partition.
struct Parameter {
  double lower, upper;  // its limits
  // Beyond these the likelihood hardly changes, so that a search has to start between them.
  double flatBelow, flatAbove;
  std::function<double(const partitionInfo&)> get;
  std::function<void(partitionInfo&, double)> set;
  // What follows from it, after it was set in these partitions.
  std::function<void(std::span<const int> models)> update;
};

// Moves the parameter to its best value, for each group on its own. All groups go forward together,
// so that their number doesn't change how often the threads are called. `tr.td` lists the vectors
// that depend on the parameter, `perPartitionLH` is up to date, and it is again afterwards; the
// vectors aren't.
void OptimiseLinked(treeInstance& tr, std::span<const linkedGroup> groups,
                    const Parameter& parameter);

}  // namespace tarpan

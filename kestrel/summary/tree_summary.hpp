#pragma once

#include <map>
#include <string>

#include "kestrel/base/types.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/samples/split_table.hpp"
#include "kestrel/summary/sampled_trees.hpp"
#include "kestrel/summary/split_samples.hpp"

namespace kestrel {

// The sampled trees of one tree parameter.
struct TreeSummary {
  explicit TreeSummary(int runs) : numRuns(runs), splits(runs) {}

  int numRuns;
  int numSampled = 0;  // trees of each run behind the burn-in
  std::string paramName;
  SampledTrees trees;
  SplitSamples splits;
  SplitTable topologies{1};               // packed trees in place of splits
  std::map<int, PolyTreePtr> unresolved;  // topologies with polytomies, by number

  int numTreesSampled() const { return numRuns * numSampled; }
  const std::vector<SplitCount>& Splits() const { return splits.Splits(); }
  KesFlt Frequency(int split) const {
    return static_cast<KesFlt>(Splits()[split].totCount) / numTreesSampled();
  }
  KesFlt Frequency(int split, int run) const {
    return static_cast<KesFlt>(Splits()[split].count[run]) / numSampled;
  }
};

}  // namespace kestrel

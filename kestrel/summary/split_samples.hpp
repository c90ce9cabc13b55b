#pragma once

#include <unordered_map>
#include <vector>

#include "kestrel/base/summary_statistics.hpp"
#include "kestrel/base/types.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/samples/split_table.hpp"
#include "kestrel/summary/sampled_trees.hpp"

namespace kestrel {

// What the nodes of sampled trees hold, in the order of the tables.
enum class NodeValue { kLength, kHeight, kAge, kEffectiveLength, kRate, kEvents, kPopSize };
struct NodeValues {
  NodeValue value = NodeValue::kLength;
  int set = 0;  // of relaxed-clock values
};

// The splits of sampled trees, with the values of every node that had them.
class SplitSamples {
 public:
  explicit SplitSamples(int numRuns) : numRuns_(numRuns), table_(numRuns) {}

  // The first tree says which values there are.
  void Add(const PolyTree& tree, const SampledTrees& trees, int run);

  const std::vector<SplitCount>& Splits() const { return table_.Splits(); }
  const std::vector<NodeValues>& Kinds() const { return kinds_; }
  // The samples of the split with this number, by run.
  RunValues Values(int split, const NodeValues& kind) const;
  // Over all runs. Numbers of rate changes always have the interval with equal tails.
  const SummaryStats& Summary(int split, const NodeValues& kind) const;

 private:
  std::size_t KindNumber(const NodeValues& kind) const;
  std::size_t Place(int split, std::size_t kind) const {
    return (split * kinds_.size() + kind) * numRuns_;
  }

  int numRuns_;
  SplitTable table_;
  std::vector<NodeValues> kinds_;
  std::vector<std::vector<KesFlt>> values_;  // [split][kind][run]
  // By place. Tables, consensus and its file ask for the same ones, and each takes long.
  mutable std::unordered_map<std::size_t, SummaryStats> summaries_;
};

}  // namespace kestrel

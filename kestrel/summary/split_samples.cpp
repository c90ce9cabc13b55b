/*
 * Collects, for each split and run, the values that the nodes with this split had in the sampled
 * trees, and summarizes them on demand. Add fixes the kinds of values at the first tree and
 * appends to a flat array; Values and Summary find their part of it through Place. All trees must
 * be added before the first Summary, since kept results aren't renewed.
 */
#include "kestrel/summary/split_samples.hpp"

#include <algorithm>

#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

std::vector<NodeValues> KindsIn(const SampledTrees& trees) {
  std::vector<NodeValues> kinds;
  if (trees.brlensDef) kinds.push_back({NodeValue::kLength});
  if (trees.isClock) kinds.push_back({NodeValue::kHeight});
  if (trees.isCalibrated) kinds.push_back({NodeValue::kAge});
  for (int set = 0; set < std::ssize(trees.bSetName); ++set) {
    kinds.push_back({NodeValue::kEffectiveLength, set});
    kinds.push_back({NodeValue::kRate, set});
  }
  for (int set = 0; set < std::ssize(trees.eSetName); ++set) {
    kinds.push_back({NodeValue::kEvents, set});
  }
  if (trees.popSizeSet) kinds.push_back({NodeValue::kPopSize});
  return kinds;
}

KesFlt ValueOf(const PolyTree& tree, const PolyNode& node, const NodeValues& kind) {
  switch (kind.value) {
    case NodeValue::kLength:
      return node.length;
    case NodeValue::kHeight:
      return node.depth;
    case NodeValue::kAge:
      return node.age;
    case NodeValue::kEffectiveLength:
      return tree.bSets[kind.set].effectiveBrLen[node.index];
    case NodeValue::kRate:
      // A branch without length, such as the root's, evolves at the common rate.
      if (node.length == 0.0) return 1.0;
      return tree.bSets[kind.set].effectiveBrLen[node.index] / node.length;
    case NodeValue::kEvents:
      return static_cast<KesFlt>(tree.eSets[kind.set].events[node.index].size());
    case NodeValue::kPopSize:
      return tree.popSize[node.index];
  }
  return 0.0;
}

}  // namespace

void SplitSamples::Add(const PolyTree& tree, const SampledTrees& trees, int run) {
  // Place depends on the number of kinds, so they can't change once values are stored.
  if (table_.Splits().empty()) kinds_ = KindsIn(trees);
  for (const PolyNode* node : tree.allDownPass) {
    const int split = table_.Add(node->split, run);
    values_.resize(std::max(values_.size(), Place(split + 1, 0)));
    for (std::size_t i = 0; i < kinds_.size(); ++i) {
      values_[Place(split, i) + run].push_back(ValueOf(tree, *node, kinds_[i]));
    }
  }
}

// A kind that isn't in kinds_ gives their number, which Place would take for the next split, so
// callers must ask only for kinds that exist.
std::size_t SplitSamples::KindNumber(const NodeValues& kind) const {
  const auto isKind = [&](const NodeValues& other) {
    return other.value == kind.value && other.set == kind.set;
  };
  return std::ranges::find_if(kinds_, isKind) - kinds_.begin();
}

RunValues SplitSamples::Values(int split, const NodeValues& kind) const {
  // With 3 kinds and 2 runs, kind 1 of split 4 starts at (4 * 3 + 1) * 2 = 26 and has places 26
  // and 27.
  const auto first = values_.begin() + static_cast<std::ptrdiff_t>(Place(split, KindNumber(kind)));
  return {first, first + numRuns_};
}

const SummaryStats& SplitSamples::Summary(int split, const NodeValues& kind) const {
  // References to the entry stay valid when the map grows, so callers may hold several summaries.
  const auto [entry, isNew] = summaries_.try_emplace(Place(split, KindNumber(kind)));
  if (isNew) {
    const bool hpd = sumtParams.HPD && kind.value != NodeValue::kEvents;
    entry->second = GetValueSummary(Values(split, kind), hpd);
  }
  return entry->second;
}

}  // namespace kestrel

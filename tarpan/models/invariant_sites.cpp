/*
 * Intersects the state sets of all tips, pattern by pattern, and turns what is left into one code
 * per pattern. genericInvariant stores these codes in patternInvariant, and
 * StartInvariantProportions reads them back with the pattern weights, so it needs an earlier call
 * of genericInvariant on the same patterns.
 */
#include "tarpan/models/invariant_sites.hpp"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace tarpan {
namespace {

// For each pattern of the partition, the states that fit all taxa.
std::vector<std::uint32_t> CommonStates(const treeInstance& tr, const partitionInfo& partition) {
  const std::span<const std::uint32_t> codeSets = getBitVector(partition.dataType);
  // All bits are set at first, so that the first tip's set comes through the AND unchanged.
  std::vector<std::uint32_t> sets(static_cast<std::size_t>(partition.Width()), ~0U);
  for (int tip = 1; tip <= tr.mxtips; ++tip) {
    const std::uint8_t* const codes = tr.cdta.tipPatterns[tip].data() + partition.lower;
    for (std::size_t i = 0; i < sets.size(); ++i) sets[i] &= codeSets[codes[i]];
  }
  return sets;
}

constexpr int kEveryStateFits = -1;

// An empty set and one with several states, but not all, both give `states`. For DNA, 0b0001 gives
// 0, 0b0101 gives 4 and 0b1111 gives -1.
int InvariantCode(std::uint32_t set, int states) {
  if (std::popcount(set) >= states) return kEveryStateFits;
  return std::has_single_bit(set) ? std::countr_zero(set) : states;
}

}  // namespace

void genericInvariant(treeInstance& tr) {
  tr.invariantPatternCount = 0;
  tr.invariantPatternWeight = 0;
  tr.cdta.patternInvariant.resize(static_cast<std::size_t>(tr.cdta.endsite));
  for (const partitionInfo& partition : tr.partitionData) {
    const std::vector<std::uint32_t> sets = CommonStates(tr, partition);
    for (int i = partition.lower; i < partition.upper; ++i) {
      const int code = InvariantCode(sets[i - partition.lower], partition.states);
      tr.cdta.patternInvariant[i] = code;
      if (code == kEveryStateFits || code == partition.states) continue;
      ++tr.invariantPatternCount;
      tr.invariantPatternWeight += tr.cdta.patternWeight[i];
    }
  }
}

void StartInvariantProportions(treeInstance& tr) {
  for (partitionInfo& partition : tr.partitionData) {
    double invariant = 0.0;
    double all = 0.0;
    for (int i = partition.lower; i < partition.upper; ++i) {
      // Patterns of gaps alone say nothing about change, so they count neither as invariant nor in
      // the total.
      if (tr.cdta.patternInvariant[i] == kEveryStateFits) continue;
      all += tr.cdta.patternWeight[i];
      if (tr.cdta.patternInvariant[i] < partition.states) invariant += tr.cdta.patternWeight[i];
    }
    // Data without any change leave room for one all the same.
    partition.invariantProportion = all > 0.0 ? std::min(invariant / all, INVAR_MAX) : 0.0;
  }
}

}  // namespace tarpan

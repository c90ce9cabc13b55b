#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "common/aligned_vector.hpp"
#include "tarpan/parsimony/state_sets.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Columns with equal weights and numbers of states, of any partitions, with the state sets that the
// node records see in them. A record sees what lies behind it, a tip itself.
class PackedBlock {
 public:
  PackedBlock(const treeInstance& tr, int stateCount, int columnWeight)
      : states(stateCount),
        weight(columnWeight),
        firstRecord_(tr.storage.nodes.data()),
        sets_(tr.storage.nodes.size() * SetWords()) {}

  std::size_t SetWords() const { return static_cast<std::size_t>(states) * kBlockWords; }
  std::uint64_t* Set(const treeNode* p) { return &sets_[(p - firstRecord_) * SetWords()]; }
  const std::uint64_t* Set(const treeNode* p) const {
    return &sets_[(p - firstRecord_) * SetWords()];
  }

  int states, weight;

 private:
  const treeNode* firstRecord_;
  common::AlignedVector<std::uint64_t> sets_;
};

// How many taxa have another code than the commonest one, for each pattern. 0 where that isn't
// informative: the pattern costs the same on every tree.
std::vector<int> determineUninformativeSites(const treeInstance& tr);

// Packs the informative patterns with their present weights. The sets of the tips are there, all
// others are still empty. A weight is written as a sum of powers of two, so a pattern takes as many
// columns as its weight has ones. Large weights and patterns that vary much come first: they tell
// trees apart soonest.
std::vector<PackedBlock> compressDNA(const treeInstance& tr, const std::vector<int>& variation);

}  // namespace tarpan

#include "tarpan/search/search_effort.hpp"

#include <algorithm>

#include "tarpan/trees/group_constraint.hpp"

namespace tarpan {

SearchEffort ChooseEffort(const treeInstance& tr) {
  constexpr int kManyTaxa = 100;
  const bool hasOnlyProteins = std::ranges::all_of(
      tr.partitionData, [](const partitionInfo& one) { return one.dataType == AA_DATA; });
  if (tr.mxtips < kManyTaxa || !hasOnlyProteins || !HasFreeMoves(tr)) return {};
  return {.leastShare = 0.002,
          .leastGain = 1.0,
          .hasOneFarSweep = true,
          .mostLoss = 10.0,
          .placeHope = 5.0,
          .placeMargin = 10.0,
          .hope = 10.0,
          .smallestMove = 0.001};
}

}  // namespace tarpan

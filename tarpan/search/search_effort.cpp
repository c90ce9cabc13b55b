#include "tarpan/search/search_effort.hpp"

#include <algorithm>

#include "tarpan/optimise/single_genes.hpp"
#include "tarpan/trees/group_constraint.hpp"

namespace tarpan {
namespace {

bool HasOnly(int dataType, const treeInstance& tr) {
  return std::ranges::all_of(
      tr.partitionData, [dataType](const partitionInfo& one) { return one.dataType == dataType; });
}

}  // namespace

SearchEffort ChooseEffort(const treeInstance& tr) {
  constexpr int kManyTaxa = 100, kManyColumns = 300;
  SearchEffort effort;
  if (tr.mxtips < kManyTaxa) {
    if (!tr.multiBranch) return effort;
    // A move changes the lengths of each partition all over the tree. So a better one can look much
    // worse until these are fitted, and with few columns until the model is, too.
    effort.triesNeighbours = true;
    effort.neighbours = {.mostTrees = 100,
                         .leastDifference = kSameScore,
                         .mostLoss = 10.0,
                         .largestFit = 15.0,
                         .cutoff = 10.0,
                         .lossAfterFit = 4.0};
    // A fit of all partitions together takes long.
    effort.fitsRivals = HasFreeMoves(tr) && AreGenesIndependent(tr);
    return effort;
  }
  effort.triesRivals = false;  // takes long then and hardly ever helps
  if (!HasFreeMoves(tr)) return effort;
  effort.interchangesFirst = tr.fullSites >= kManyColumns;
  effort.triesNeighbours = HasOnly(DNA_DATA, tr);  // for others it hardly ever helps
  if (!HasOnly(AA_DATA, tr)) return effort;
  // Proteins say so much about each branch that a search ends in the same place with less effort.
  effort.leastShare = 0.002;
  effort.leastGain = 1.0;
  effort.hasOneFarSweep = true;
  effort.mostLoss = 10.0;
  effort.placeHope = 5.0;
  effort.placeMargin = 10.0;
  effort.hope = 10.0;
  effort.smallestMove = 0.001;
  return effort;
}

}  // namespace tarpan

#include "tarpan/search/constraint_escape.hpp"

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/parsimony/scrambling.hpp"
#include "tarpan/search/group_moves.hpp"
#include "tarpan/search/move_chains.hpp"
#include "tarpan/search/neighbour_search.hpp"
#include "tarpan/search/rival_fits.hpp"
#include "tarpan/search/search_effort.hpp"
#include "tarpan/search/shrunk_branches.hpp"
#include "tarpan/search/sweep_series.hpp"
#include "tarpan/start/model_fit.hpp"
#include "tarpan/trees/group_constraint.hpp"
#include "tarpan/trees/taxa_hash.hpp"

namespace tarpan {
namespace {

// Lengths that suit one tree can be the wrong ones to begin with on another.
void FitFromDefaultLengths(treeInstance& tr) {
  resetBranches(tr);
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 1.0);
}

bool Adopt(const treeInstance& tr, bestTreeList& best) {
  if (tr.likelihood - best.entries.front().tree.likelihood <= kSmallestGain) return false;
  saveBestTree(best, tr);
  return true;
}

// With more taxa, so many fits take long and hardly ever help.
bool HasFewTaxa(const treeInstance& tr) { return tr.ntips <= 20; }

bool HasManyTaxa(const treeInstance& tr) { return tr.ntips > 70; }

// From how many trees of each kind to begin again. On large data each takes long.
int ChooseTries(const treeInstance& tr) {
  constexpr int kManyPatterns = 1000;
  const int tries = 360'000 / tr.ntips / tr.ntips;
  return std::clamp(tries * kManyPatterns / std::max(tr.cdta.endsite, kManyPatterns), 15, 300);
}

class Escape {
 public:
  Escape(treeInstance& tr, const analysisDef& adef, bestTreeList& best, EscapeMemory& memory)
      : tr_(tr), adef_(adef), best_(best), memory_(memory) {}

  // Returns whether there is a better tree.
  bool Find() {
    if (best_.entries.front().topology == memory_.deadEnd) return false;
    bool improved = false;
    // A better tree can also be the same one with other lengths.
    while (FindNext()) improved = true;
    return improved;
  }

 private:
  bool FindNext() {
    constexpr int kMostSteps = 150;
    memory_.deadEnd = best_.entries.front().topology;
    recallBestTree(best_, 1, tr_);
    if (tr_.rateHetModel != CAT && !adef_.useBinaryModelFile) {
      FitModel(tr_, adef_, false, false, kCoarseFit);
      ReplaceBestTree(best_, tr_);
    }
    if (MoveShrunkNodes(tr_) && Adopt(tr_, best_)) return true;
    resetBestTree(rivals_);
    return FollowMoves(tr_, std::min(3 * tries_, kMostSteps), best_) || TryNeighbours() ||
           TryMovedGroups() || TryOtherStarts() || TryRivals();
  }

  // Where branches have shrunk to nothing, a move can change the lengths of many others, and a
  // better tree looks much worse until they are all fitted.
  bool TryNeighbours() {
    constexpr int kMostNeighbours = 100;
    constexpr double kMostLossWhenFitted = 20.0;
    const bool isLarge = HasManyTaxa(tr_);
    const double mostLoss = HasFewTaxa(tr_) ? 100.0 : isLarge ? 10.0 : 50.0;
    const int farthest = isLarge ? adef_.maxRearrangement : tr_.ntips;
    recallBestTree(best_, 1, tr_);
    const double wanted = tr_.likelihood;
    sprState moves;
    moves.Thorough = true;
    moves.cutoffThreshold = WideCutoff(tr_);
    if (!isLarge) moves.mostPlaces = 2 * tr_.ntips;
    bestTreeList neighbours(isLarge ? tries_ : kMostNeighbours), fitted(tries_);
    ListNeighbours(tr_, moves, farthest, mostLoss, neighbours);
    for (int rank = 1; rank <= neighbours.count(); ++rank) {
      recallBestTree(neighbours, rank, tr_);
      FitFromDefaultLengths(tr_);
      if (Adopt(tr_, best_)) return true;
      const bool isNear = HasFewTaxa(tr_) && tr_.likelihood > wanted - kMostLossWhenFitted;
      if (isNear) saveBestTree(fitted, tr_);
      if (tr_.likelihood > wanted - mostLossOfRival_) saveBestTree(rivals_, tr_);
    }
    for (int rank = 1; rank <= fitted.count(); ++rank) {
      recallBestTree(fitted, rank, tr_);
      if (IsWorthSearching(fitted.entries[rank - 1].topology) && SearchOn()) return true;
    }
    return false;
  }

  bool TryMovedGroups() {
    constexpr int kMostTrees = 5;
    recallBestTree(best_, 1, tr_);
    bestTreeList moved(kMostTrees);
    ListMovedGroups(tr_, moved);
    for (int rank = 1; rank <= moved.count(); ++rank) {
      recallBestTree(moved, rank, tr_);
      if (IsWorthSearching(moved.entries[rank - 1].topology) && SearchOn()) return true;
    }
    return false;
  }

  // Searches again from trees that are more or less like the best one, and from others that have
  // nothing in common with it. Most lead to the same few trees, and the best can be one that only
  // one in a hundred leads to. Where nearly all lead back, there is hardly a better one. With many
  // taxa the best is several such steps away, so each goes on from where the last good one ended.
  bool TryOtherStarts() {
    // Hardly any search makes up for more. But a tree that needs very long branches can look much
    // worse than it is until the model is fitted to it.
    const double mostLoss = HasFewTaxa(tr_) ? 60.0 : 20.0;
    constexpr double kNoGain = 0.1, kMostLossOnTheWay = 8.0;
    const int farthest = HasManyTaxa(tr_) ? adef_.bestRearrangement : 30;
    const double wanted = best_.entries.front().tree.likelihood;
    bestTreeList place = best_;
    const int mostReturns = (tries_ + 15) / 16;
    // Where none leads back, the best tree is hard to find.
    const int mostTries = HasManyTaxa(tr_) ? tries_ : 2 * tries_;
    int returns = 0;
    for (int i = 0; i < (returns == 0 ? mostTries : tries_) && returns < mostReturns; ++i) {
      recallBestTree(place, 1, tr_);
      const bool isScrambled = i % 4 == 0;
      if (isScrambled) {
        ScrambleTree(tr_, memory_.random);
      } else {
        MoveAtRandom(tr_, 1 + static_cast<int>(memory_.random() % tr_.ntips), memory_.random);
      }
      FitFromDefaultLengths(tr_);
      MakeFastMoves(tr_, farthest, adef_);
      if (tr_.likelihood < wanted - mostLoss) continue;
      if (IsWorthSearching(HashOfTopology(tr_)) && SearchOn()) return true;
      if (tr_.likelihood > wanted - kMostLossOnTheWay) ReplaceBestTree(place, tr_);
      if (tr_.likelihood > wanted - mostLossOfRival_) saveBestTree(rivals_, tr_);
      if (isScrambled && tr_.likelihood > wanted - kNoGain) ++returns;
    }
    return false;
  }

  bool TryRivals() {
    constexpr std::array kEpsilons = {10.0, 0.1};
    constexpr double kLeastGain = 0.05;
    if (tr_.rateHetModel == CAT || adef_.useBinaryModelFile) return false;
    const double mostGain = HasFewTaxa(tr_) ? 30.0 : 5.0;
    if (!FitRivals(tr_, adef_, rivals_, {kEpsilons, mostGain, kLeastGain}, best_)) return false;
    memory_.visits.clear();
    return true;
  }

  // Other lengths can lead to another tree from there.
  bool IsWorthSearching(std::uint64_t topology) {
    constexpr int kMostVisits = 3;
    return topology != memory_.deadEnd && ++memory_.visits[topology] <= kMostVisits;
  }

  // Sweeps from the tree in `tr_` as long as that can lead to a better tree than the best. Returns
  // whether it does.
  bool SearchOn() {
    const double wanted = best_.entries.front().tree.likelihood;
    SweepSeries sweeps(tr_, adef_, 10);
    for (const bool isThorough : {false, true}) {
      sweeps.State().Thorough = isThorough;
      double before = sweeps.Best().tree.likelihood;
      while (sweeps.Run(1, isThorough ? adef_.rearrangementStep : adef_.bestRearrangement)) {
        const bestTreeList::Entry& reached = sweeps.Best();
        if (!IsWorthSearching(reached.topology)) return false;
        // A sweep hardly ever brings more than the one before it.
        if (2.0 * reached.tree.likelihood - before < wanted) break;
        before = reached.tree.likelihood;
      }
    }
    sweeps.TakeBest();
    return Adopt(tr_, best_);
  }

  treeInstance& tr_;
  const analysisDef& adef_;
  bestTreeList& best_;
  EscapeMemory& memory_;
  int tries_ = ChooseTries(tr_);
  double mostLossOfRival_ = HasFewTaxa(tr_) ? 60.0 : 3.0;
  // The best of all others that were tried. Where branches have no length, many are the same tree.
  bestTreeList rivals_{HasFewTaxa(tr_) ? 30 : 10, kSameScore};
};

}  // namespace

bool EscapeConstraint(treeInstance& tr, const analysisDef& adef, bestTreeList& best,
                      EscapeMemory& memory) {
  if (HasFreeMoves(tr)) return false;
  const bool improved = Escape(tr, adef, best, memory).Find();
  recallBestTree(best, 1, tr);
  return improved;
}

void EscapeConstraint(treeInstance& tr, const analysisDef& adef) {
  if (HasFreeMoves(tr)) return;
  bestTreeList best(1);
  saveBestTree(best, tr);
  EscapeMemory memory;
  memory.random.seed(1);  // not the starts that the search has tried
  EscapeConstraint(tr, adef, best, memory);
}

}  // namespace tarpan

#include "tarpan/search/spr_search.hpp"

#include <algorithm>
#include <array>
#include <cstdint>
#include <random>
#include <utility>

#include "tarpan/base/console.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/reports/result_files.hpp"
#include "tarpan/search/candidate_fits.hpp"
#include "tarpan/search/constraint_escape.hpp"
#include "tarpan/search/neighbour_search.hpp"
#include "tarpan/search/nni.hpp"
#include "tarpan/search/rival_fits.hpp"
#include "tarpan/search/search_effort.hpp"
#include "tarpan/search/spr_moves.hpp"
#include "tarpan/search/spr_sweep.hpp"
#include "tarpan/start/model_fit.hpp"
#include "tarpan/trees/bipartitions.hpp"

namespace tarpan {
namespace {

// Ends a phase of the search (-D) when its cycles hardly change the tree any more.
class ConvergenceTest {
 public:
  explicit ConvergenceTest(bool isFast) : isFast_(isFast) {}

  // To be asked once before each cycle.
  bool HasConverged(const treeInstance& tr) {
    if (!tr.searchConvergenceCriterion) return false;
    const double distance = convergenceCriterion(tr, last_);
    const int cycle = cycle_++;
    if (cycle == 0) return false;
    if (distance > kMostDistance) {
      printBothOpen("ML search convergence criterion %s cycle %d->%d Relative Robinson-Foulds %f\n",
                    isFast_ ? "fast" : "thorough", cycle - 1, cycle, distance);
      return false;
    }
    printBothOpen("ML %s converged at %s SPR cycle %d with stopping criterion\n",
                  isFast_ ? "fast search" : "search", isFast_ ? "fast" : "thorough", cycle);
    printBothOpen(
        "Relative Robinson-Foulds (RF) distance between respective best trees after one succseful "
        "SPR cycle: %f%%\n",
        distance);
    return true;
  }

 private:
  static constexpr double kMostDistance = 0.01;
  bool isFast_;
  int cycle_ = 0;
  bipartitionHashTable last_;
};

class LazySearch {
 public:
  LazySearch(treeInstance& tr, const analysisDef& adef) : tr_(tr), adef_(adef) {
    // So that no run repeats what another one has tried.
    std::seed_seq seeds{tr.parsimonySeed, std::int64_t{tr.currentRun}};
    escapes_.random.seed(seeds);
  }

  int Run() {
    FitModel(tr_, adef_, false, false, 10.0);
    printLog(tr_, adef_, false);
    saveBestTree(best_, tr_);
    const int farthest = adef_.initialRearrangementGiven
                             ? adef_.initialRearrangement
                             : determineRearrangementSetting(tr_, state_, adef_, best_);
    FitModel(tr_, adef_, false, false, 5.0);
    saveBestTree(best_, tr_);
    if (ChooseEffort(tr_).interchangesFirst) Interchange(tr_, best_);
    RunFastCycles(farthest);

    state_.Thorough = true;
    recallBestTree(best_, 1, tr_);
    FitModel(tr_, adef_, false, false, 1.0);
    saveBestTree(best_, tr_);
    RunThoroughCycles();
    printLog(tr_, adef_, false);
    printResult(tr_, adef_, false);
    return farthest;
  }

 private:
  // Returns whether the cycle has found a better tree.
  bool RunCycle(int lo, int hi) {
    const double previous = tr_.likelihood;
    treeOptimizeRapid(tr_, state_, lo, hi, adef_, candidates_);
    return AdoptCandidates(tr_, candidates_, previous, best_, &rivals_);
  }

  void RunFastCycles(int farthest) {
    ConvergenceTest convergence(true);
    double before = 0.0;
    do {
      recallBestTree(best_, 1, tr_);
      if (convergence.HasConverged(tr_)) return;
      FitBestTree(tr_, best_);
      printLog(tr_, adef_, false);
      printResult(tr_, adef_, false);
      before = tr_.likelihood;
    } while (RunCycle(1, farthest) &&
             best_.entries.front().tree.likelihood - before > ChooseEffort(tr_).leastGain);
  }

  // Some trees can only be reached by way of one that is slightly worse than the best. Returns
  // whether there is a better tree, and leaves the best one.
  bool SearchFromRivals() {
    constexpr int kMostSearched = 3;
    if (!ChooseEffort(tr_).triesRivals) return false;
    bool improved = false;
    const bestTreeList::Entry best = best_.entries.front();
    const int rivals = std::min(rivals_.count(), kMostSearched);
    for (int rank = 1; rank <= rivals && !improved; ++rank) {
      if (rivals_.entries[rank - 1].topology == best.topology) continue;
      recallBestTree(rivals_, rank, tr_);
      state_.sweepLosses.clear();  // every subtree counts
      treeOptimizeRapid(tr_, state_, 1, adef_.rearrangementStep, adef_, candidates_);
      improved = AdoptCandidates(tr_, candidates_, best.tree.likelihood, best_);
    }
    recallBestTree(best_, 1, tr_);
    return improved;
  }

  // Where each partition has its own lengths, a move changes them all over the tree. So a better
  // tree can look much worse until more is fitted than the branches at the move.
  bool FitNeighbours() {
    constexpr int kManyTaxa = 100, kMostNeighbours = 100;
    constexpr double kLossOfSet = 1.0, kFitOfSet = 1.5;  // log units
    if (!tr_.multiBranch || tr_.ntips >= kManyTaxa || adef_.boot != 0) return false;
    recallBestTree(best_, 1, tr_);
    const double before = tr_.likelihood;
    sprState moves;
    moves.Thorough = true;
    moves.cutoffThreshold = state_.cutoffThreshold;
    moves.largestFit = kFitOfSet * tr_.numBranches;
    bestTreeList neighbours(kMostNeighbours);
    ListNeighbours(tr_, moves, adef_.maxRearrangement, kLossOfSet * tr_.numBranches, neighbours);
    const bool improved = AdoptCandidates(tr_, neighbours, before, best_);
    recallBestTree(best_, 1, tr_);
    return improved;
  }

  // There are too many such trees to search from all of them. But what one move has made possible
  // mostly lies near it, however far that one went. A bootstrap doesn't need it.
  bool SearchFromNeighbours() {
    constexpr int kMostNodes = 5;
    const SearchEffort effort = ChooseEffort(tr_);
    if (haveNeighboursFailed_ || !effort.triesNeighbours || adef_.boot != 0) return false;
    const NeighbourLimits& limits = effort.neighbours;
    recallBestTree(best_, 1, tr_);
    const savedTopology start = best_.entries.front().tree;
    sprState moves;
    moves.Thorough = true;
    moves.cutoffThreshold = state_.cutoffThreshold;
    moves.largestFit = limits.largestFit;
    bestTreeList neighbours(limits.mostTrees, limits.leastDifference);
    ListNeighbours(tr_, moves, adef_.maxRearrangement, limits.mostLoss, neighbours);
    moves.cutoffThreshold = limits.cutoff;
    resetBestTree(candidates_);
    for (int rank = 1; rank <= neighbours.count(); ++rank) {
      recallSimilarTree(neighbours, rank, tr_);
      SearchNearChanges(tr_, moves, kMostNodes, start, limits.lossAfterFit, candidates_);
    }
    const bool improved = AdoptCandidates(tr_, candidates_, start.likelihood, best_);
    haveNeighboursFailed_ = !improved;
    recallBestTree(best_, 1, tr_);
    return improved;
  }

  // With few columns, another tree can be better under its own model.
  bool TryRivals() {
    constexpr std::array kEpsilons = {1.0};
    constexpr double kLeastGain = 0.02;
    const std::uint64_t topology = best_.entries.front().topology;
    if (!ChooseEffort(tr_).fitsRivals || adef_.boot != 0 || adef_.useBinaryModelFile ||
        std::exchange(fittedTopology_, topology) == topology) {
      return false;
    }
    return FitRivals(tr_, adef_, rivals_, {kEpsilons, 0.0, kLeastGain}, best_);
  }

  // Takes several times as long as the rest of the search, so bootstraps do without it.
  bool LeaveDeadEnd() { return adef_.boot == 0 && EscapeConstraint(tr_, adef_, best_, escapes_); }

  // Goes farther after each cycle that finds nothing, and back to the nearest places after the
  // others.
  void RunThoroughCycles() {
    ConvergenceTest convergence(false);
    const int step = adef_.rearrangementStep;
    int lo = 1, hi = step;
    for (bool improved = true;;
         improved = RunCycle(lo, hi) || (lo == 1 && Interchange(tr_, best_))) {
      recallBestTree(best_, 1, tr_);
      const bool isFarthest = hi + step > adef_.maxRearrangement;
      if (improved || (isFarthest && (FitNeighbours() || SearchFromRivals() ||
                                      SearchFromNeighbours() || LeaveDeadEnd() || TryRivals()))) {
        resetBestTree(rivals_);
        printResult(tr_, adef_, false);
        lo = 1;
        hi = step;
        if (convergence.HasConverged(tr_)) return;
      } else if (isFarthest) {
        return;
      } else {
        lo += step;
        hi = ChooseEffort(tr_).hasOneFarSweep ? adef_.maxRearrangement : hi + step;
      }
      FitBestTree(tr_, best_);
      printLog(tr_, adef_, false);
    }
  }

  treeInstance& tr_;
  const analysisDef& adef_;
  sprState state_;
  bestTreeList best_{1};
  bestTreeList candidates_{20};
  bestTreeList rivals_{5, kSameScore};  // nearly as good as the best tree, since that was found
  bool haveNeighboursFailed_ = false;
  std::uint64_t fittedTopology_ = 0;  // whose rivals were fitted last
  EscapeMemory escapes_;
};

}  // namespace

int computeBIGRAPID(treeInstance& tr, const analysisDef& adef) {
  return LazySearch(tr, adef).Run();
}

}  // namespace tarpan

/*
 * Sweeps over the branches of a tree and moves subtrees to better places branch by branch. The
 * sweeps go through Improve, which keeps moveBaseLH at the likelihood of the tree as it now is,
 * and BeginSweep has to come first. In treeOptimizeRapid a fast sweep ends with thorough tries for
 * its most promising subtrees, while a thorough one skips those that earlier losses rule out. The
 * cutoff sums and losses stay in sprState for later sweeps.
 */
#include "tarpan/search/spr_sweep.hpp"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numeric>
#include <utility>
#include <vector>

#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/reports/result_files.hpp"
#include "tarpan/search/search_effort.hpp"
#include "tarpan/trees/random_tree.hpp"
#include "tarpan/trees/taxa_hash.hpp"

namespace tarpan {
namespace {

// The branches whose subtrees did best in a fast sweep, in no order.
class InfoList {
 public:
  // Once 50 are held, a newcomer has to beat the weakest and takes its place.
  void insertInfoList(nodeptr p, double likelihood) {
    if (likelihood == unlikely) return;
    if (entries_.size() < kCapacity) {
      entries_.emplace_back(likelihood, p);
      return;
    }
    const auto weakest = std::ranges::min_element(entries_, {}, &Entry::first);
    if (likelihood > weakest->first) *weakest = {likelihood, p};
  }
  auto begin() const { return entries_.begin(); }
  auto end() const { return entries_.end(); }

 private:
  using Entry = std::pair<double, nodeptr>;
  static constexpr std::size_t kCapacity = 50;
  std::vector<Entry> entries_;
};

// The places in `nodep` of all branches: their order in a sweep.
std::vector<int> BranchOrder(treeInstance& tr, const analysisDef& adef) {
  const int count = 2 * tr.mxtips - 2;
  std::vector<int> order(count + 1);
  std::iota(order.begin(), order.end(), 0);
  if (adef.fixedStartTreeRuns) order = makePermutation(count, tr, adef);
  order.erase(order.begin());
  return order;
}

// Must run before the first move of a sweep, as it uses up the sums of the last one. Drops of 30
// over 60 insertions give 0.5, or 0.25 if halved.
void SetCutoff(const treeInstance& tr, sprState& state) {
  state.cutoffThreshold = state.isFirstSweep
                              ? WideCutoff(tr)
                              : state.cutoffDropSum / static_cast<double>(state.cutoffDropCount);
  if (state.halveCutoff) state.cutoffThreshold *= 0.5;
  state.isFirstSweep = false;
  state.cutoffDropSum = 0.0;
  state.cutoffDropCount = 0;
}

// Tries both subtrees at p and makes the best move if the tree gains by it.
bool Improve(treeInstance& tr, sprState& state, nodeptr p, int lo, int hi) {
  rearrangeBIG(tr, state, p, lo, hi);
  if (state.bestMoveLH <= state.moveBaseLH) return false;
  restoreTreeFast(tr, state);
  state.moveBaseLH = state.bestMoveLH = tr.likelihood;
  return true;
}

void ImproveThoroughly(treeInstance& tr, sprState& state, nodeptr p, int lo, int hi,
                       bestTreeList& list) {
  const bool isFull = list.count() == list.capacity;
  // A full list is only improved by trees better than its last. With the base at -1000 and a
  // mostLoss of 5 the bar is -1005, or -1002 if a full list ends there.
  state.leastUsefulLH = std::max(isFull ? list.entries.back().tree.likelihood : unlikely,
                                 state.moveBaseLH - ChooseEffort(tr).mostLoss);
  if (Improve(tr, state, p, lo, hi)) {
    saveBestTree(list, tr);
  } else if (state.subtreeBestLH > state.leastUsefulLH) {
    restoreTopologyOnly(tr, state, list);
  }
}

// A thorough sweep. After one that has hardly changed the tree it leaves out the subtrees that
// couldn't move without a much larger loss then.
class ThoroughSweep {
 public:
  ThoroughSweep(treeInstance& tr, sprState& state, int lo, int hi, bestTreeList& list)
      : tr_(tr),
        state_(state),
        lo_(lo),
        hi_(hi),
        list_(list),
        losses_(state.sweepLosses[{lo, hi}]),
        taxa_(TaxaBehindRecords(tr, false)) {
    // Here each sweep starts with no losses known, so earlier ones rule nothing out.
    if (!HasFreeMoves(tr)) losses_.clear();
  }

  void Run(const std::vector<int>& order) {
    for (const int i : order) TryBranch(tr_.nodep[i]);
  }

 private:
  // The smaller of the two hashes is the same from either end of the branch.
  std::uint64_t Split(nodeptr p) const {
    const treeNode* const first = tr_.storage.nodes.data();
    return std::min(taxa_[p - first], taxa_[p->back - first]);
  }

  // A loss of 25 noted at -5000 rules the subtree out at -4998, where the bar is 1 + 10 * 2 = 21,
  // but not at -4997, where it is 31.
  bool IsHopeless(std::uint64_t split) const {
    constexpr double kTrust = 10.0;     // times what the tree has gained since
    constexpr double kLeastLoss = 1.0;  // log units
    const auto known = losses_.find(split);
    if (known == losses_.end()) return false;
    const auto& [least, likelihood] = known->second;
    return least > kLeastLoss + kTrust * std::abs(state_.moveBaseLH - likelihood);
  }

  void TryBranch(nodeptr p) {
    const std::uint64_t split = Split(p);
    if (IsHopeless(split)) return;
    const double before = state_.moveBaseLH;
    ImproveThoroughly(tr_, state_, p, lo_, hi_, list_);
    if (state_.moveBaseLH != before) {
      // The move has changed which taxa lie behind the records, so the old hashes no longer fit.
      taxa_ = TaxaBehindRecords(tr_, false);
      return;
    }
    // Places below leastUsefulLH count as if they reached it, so that the noted loss stays a lower
    // bound: from -5000, with the limit at -5030 and the best place at -5040, it is 30.
    const double best = std::max(state_.subtreeBestLH, state_.leastUsefulLH);
    losses_[split] = {before - best, before};
  }

  treeInstance& tr_;
  sprState& state_;
  int lo_, hi_;
  bestTreeList& list_;
  SubtreeLosses& losses_;
  std::vector<TaxaHash> taxa_;  // behind each record
};

}  // namespace

void treeOptimizeRapid(treeInstance& tr, sprState& state, int lo, int hi, const analysisDef& adef,
                       bestTreeList& list) {
  hi = std::min(hi, tr.ntips - 3);
  resetBestTree(list);
  BeginSweep(tr, state);
  if (tr.useSearchCutoff) SetCutoff(tr, state);
  const std::vector<int> order = BranchOrder(tr, adef);
  if (state.Thorough) {
    ThoroughSweep(tr, state, lo, hi, list).Run(order);
    return;
  }
  InfoList promising;
  for (const int i : order) {
    Improve(tr, state, tr.nodep[i], lo, hi);
    promising.insertInfoList(tr.nodep[i], state.subtreeBestLH);
  }
  // The thorough insertions need not come across the tree that the fast ones have made.
  tr.likelihood = state.moveBaseLH;
  saveBestTree(list, tr);
  // restoreTopologyOnly needs thorough moves. The flag goes back afterwards so that the caller's
  // next sweep is fast again.
  state.Thorough = true;
  for (const auto& [likelihood, p] : promising) ImproveThoroughly(tr, state, p, lo, hi, list);
  state.Thorough = false;
}

// Ends with the first sweep that, fitting included, gains no more than one log unit. Its own state
// keeps the wide cutoff throughout, as SetCutoff isn't called.
void MakeFastMoves(treeInstance& tr, int hi, const analysisDef& adef) {
  constexpr double kLeastGain = 1.0;
  hi = std::min(hi, tr.ntips - 3);
  sprState state;
  state.cutoffThreshold = WideCutoff(tr);
  double before = 0.0;
  do {
    before = tr.likelihood;
    BeginSweep(tr, state);
    for (const int i : BranchOrder(tr, adef)) Improve(tr, state, tr.nodep[i], 1, hi);
    treeEvaluate(tr, 0.25);
  } while (tr.likelihood - before > kLeastGain);
}

// Tries growing distances, each from the same start tree, until the gain over the best so far gets
// too small. Leaves the best tree of these tries in `tr`, which need not be the last.
int determineRearrangementSetting(treeInstance& tr, sprState& state, const analysisDef& adef,
                                  const bestTreeList& start) {
  state.cutoffThreshold = WideCutoff(tr);
  const std::vector<int> order = BranchOrder(tr, adef);
  bestTreeList trees(1);
  double best = tr.likelihood;
  int chosen = adef.firstRearrangement;
  bool goesOn = true;
  for (int distance = chosen; goesOn && distance <= adef.farthestRearrangement;
       distance += adef.firstRearrangement) {
    recallBestTree(start, 1, tr);
    BeginSweep(tr, state);
    distance = std::min(distance, tr.ntips - 3);
    for (const int i : order) Improve(tr, state, tr.nodep[i], 1, distance);
    treeEvaluate(tr, 0.25);
    saveBestTree(trees, tr);
    const double gain = tr.likelihood - best;
    goesOn = gain > ChooseEffort(tr).leastShare * std::abs(best);
    // A gain too small to go on still counts here, so its distance is chosen although the loop
    // ends.
    if (gain <= 0.0) continue;
    printLog(tr, adef, false);
    chosen = distance;
    best = tr.likelihood;
  }
  recallBestTree(trees, 1, tr);
  return chosen;
}

}  // namespace tarpan

#include "tarpan/search/spr_sweep.hpp"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numeric>
#include <utility>
#include <vector>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/reports/result_files.hpp"
#include "tarpan/search/nni.hpp"
#include "tarpan/search/search_effort.hpp"
#include "tarpan/trees/random_tree.hpp"
#include "tarpan/trees/taxa_hash.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

// The branches whose subtrees did best in a fast sweep, in no order.
class InfoList {
 public:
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

void BeginSweep(treeInstance& tr, sprState& state) {
  nodeRectifier(tr);
  state.moveBaseLH = state.bestMoveLH = tr.likelihood;
}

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
    if (!HasFreeMoves(tr)) losses_.clear();
  }

  void Run(const std::vector<int>& order) {
    for (const int i : order) TryBranch(tr_.nodep[i]);
  }

 private:
  std::uint64_t Split(nodeptr p) const {
    const treeNode* const first = tr_.storage.nodes.data();
    return std::min(taxa_[p - first], taxa_[p->back - first]);
  }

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
      taxa_ = TaxaBehindRecords(tr_, false);
      return;
    }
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

// The branches that aren't as they were in a fitted tree.
MovingBranches FindChanges(const treeInstance& tr, const savedTopology& fitted) {
  MovingBranches moving(tr, false);
  const double* z = fitted.z.data();
  for (std::size_t i = 0; i < fitted.links.size(); i += 2, z += tr.numBranches) {
    const nodeptr p = fitted.links[i], q = fitted.links[i + 1];
    const bool isSame =
        p->back == q && std::equal(z, z + tr.numBranches, p->z, [](double a, double b) {
          return std::abs(a - b) <= kSmallestMove;
        });
    if (isSame) continue;
    moving.Add(p);
    moving.Add(q);
  }
  return moving;
}

// Fits the branch lengths in a few rounds, but gives up as soon as the tree can hardly become
// better than `wanted`.
void SmoothCandidate(treeInstance& tr, const savedTopology& fitted, double wanted) {
  const SearchEffort effort = ChooseEffort(tr);
  constexpr int kRounds = 8;
  MovingBranches moving = FindChanges(tr, fitted);
  for (int round = 0; round < kRounds; ++round) {
    const double before = tr.likelihood;
    SmoothMoving(tr, moving, 1, effort.smallestMove);
    evaluateGeneric(tr, tr.start);
    // A single Newton step can also go too far.
    if (tr.likelihood + effort.hope * std::abs(tr.likelihood - before) <= wanted) return;
  }
}

// Lists the trees that reach this likelihood by one of these moves.
template <class IsTried>
void ListMoves(treeInstance& tr, sprState& state, int hi, double least, bestTreeList& list,
               const IsTried& isTried) {
  hi = std::min(hi, tr.ntips - 3);
  state.leastUsefulLH = least;
  state.usefulTrees = &list;
  for (int i = 1; i <= 2 * tr.mxtips - 2; ++i) {
    if (isTried(tr.nodep[i])) rearrangeBIG(tr, state, tr.nodep[i], 1, hi);
  }
  state.usefulTrees = nullptr;
}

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
  state.Thorough = true;
  for (const auto& [likelihood, p] : promising) ImproveThoroughly(tr, state, p, lo, hi, list);
  state.Thorough = false;
}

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

void ListNeighbours(treeInstance& tr, sprState& state, int hi, double loss, bestTreeList& list) {
  resetBestTree(list);
  BeginSweep(tr, state);
  ListMoves(tr, state, hi, tr.likelihood - loss, list, [](nodeptr) { return true; });
}

void SearchNearChanges(treeInstance& tr, sprState& state, int hi, const savedTopology& other,
                       bestTreeList& list) {
  constexpr double kMostLoss = 2.5, kSmallLoss = 0.5;
  std::vector<std::uint8_t> hasChanged(tr.nodep.size());
  for (std::size_t i = 0; i < other.links.size(); i += 2) {
    const nodeptr p = other.links[i], q = other.links[i + 1];
    if (p->back != q) hasChanged[p->number] = hasChanged[q->number] = 1;
  }
  MovingBranches moving = FindChanges(tr, other);
  // Only where little is missing are more rounds worth their time.
  for (const double loss : {kMostLoss, kSmallLoss, kSmallLoss, 0.0}) {
    SmoothMoving(tr, moving, 1);
    evaluateGeneric(tr, tr.start);
    if (tr.likelihood < other.likelihood - loss) break;
  }
  if (tr.likelihood < other.likelihood - kMostLoss) return;
  const double better = other.likelihood + kSmallestGain;
  if (tr.likelihood > better) saveBestTree(list, tr);
  BeginSweep(tr, state);
  ListMoves(tr, state, hi, better, list,
            [&](nodeptr p) { return hasChanged[p->number] || hasChanged[p->back->number]; });
}

void FitBestTree(treeInstance& tr, bestTreeList& best) {
  recallBestTree(best, 1, tr);
  treeEvaluate(tr, 1.0);
  // The lengths can also end at a worse place. From there a search would find the same tree again
  // and again.
  if (tr.likelihood < best.entries.front().tree.likelihood) recallBestTree(best, 1, tr);
  saveBestTree(best, tr);
}

bool AdoptCandidates(treeInstance& tr, const bestTreeList& candidates, double previous,
                     bestTreeList& best, bestTreeList* rivals) {
  constexpr double kNearlyAsGood = 0.5;
  const double hope = ChooseEffort(tr).hope;
  const savedTopology fitted = best.entries.front().tree;
  double highest = previous;
  double largestGain = 0.0;
  for (int rank = 1; rank <= candidates.count(); ++rank) {
    const double before = candidates.entries[rank - 1].tree.likelihood;
    if (rank > 3 && before + hope * largestGain <= highest) break;  // nor will the worse ones
    (rank == 1 ? recallBestTree : recallSimilarTree)(candidates, rank, tr);
    SmoothCandidate(tr, fitted, highest);
    largestGain = std::max(largestGain, tr.likelihood - before);
    if (rivals != nullptr && tr.likelihood > highest - kNearlyAsGood) saveBestTree(*rivals, tr);
    if (tr.likelihood <= highest || tr.likelihood - previous <= kSmallestGain) continue;
    highest = tr.likelihood;
    saveBestTree(best, tr);
  }
  return highest > previous;
}

bool Interchange(treeInstance& tr, bestTreeList& best) {
  recallBestTree(best, 1, tr);
  const double before = tr.likelihood;
  encapsulateNNIs(tr);
  treeEvaluate(tr, 0.25);
  if (tr.likelihood - before <= kSmallestGain) return false;
  saveBestTree(best, tr);
  return true;
}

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
    if (gain <= 0.0) continue;
    printLog(tr, adef, false);
    chosen = distance;
    best = tr.likelihood;
  }
  recallBestTree(trees, 1, tr);
  return chosen;
}

}  // namespace tarpan

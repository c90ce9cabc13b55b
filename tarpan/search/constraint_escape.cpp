#include "tarpan/search/constraint_escape.hpp"

#include <cstdint>
#include <utility>
#include <vector>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/parsimony/regrouping.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/search/group_moves.hpp"
#include "tarpan/search/shrunk_branches.hpp"
#include "tarpan/search/sweep_series.hpp"
#include "tarpan/trees/group_constraint.hpp"
#include "tarpan/trees/taxa_hash.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

// Whether moves that break the constraint would make the tree better.
bool IsHeldBack(treeInstance& tr, const analysisDef& adef, const bestTreeList& best) {
  recallBestTree(best, 1, tr);
  auto constraint = std::exchange(tr.groupSplits, {});
  SweepSeries sweeps(tr, adef, 20);
  sweeps.State().Thorough = true;
  const bool improved = sweeps.Run(1, adef.rearrangementStep);
  tr.groupSplits = std::move(constraint);
  return improved;
}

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

// Exchanges two subtrees that are next to the same branch.
bool TryInterchanges(treeInstance& tr, bestTreeList& best) {
  recallBestTree(best, 1, tr);
  const std::vector<TaxaHash> taxa = ConstrainedTaxa(tr);
  for (const nodeptr p : markBranches(tr.start->back, tr.mxtips)) {
    const nodeptr q = p->back;
    if (isTip(p->number, tr.mxtips) || isTip(q->number, tr.mxtips)) continue;
    if (KeepsBranch(tr, p, taxa)) continue;
    for (const nodeptr side : {p->next, p->next->next}) {
      const nodeptr a = side->back, b = q->next->back;
      hookupDefault(side, b, tr.numBranches);
      hookupDefault(q->next, a, tr.numBranches);
      FitFromDefaultLengths(tr);
      if (Adopt(tr, best)) return true;
      recallBestTree(best, 1, tr);
    }
  }
  return false;
}

class Escape {
 public:
  Escape(treeInstance& tr, const analysisDef& adef, bestTreeList& best, EscapeMemory& memory)
      : tr_(tr), adef_(adef), best_(best), memory_(memory) {
    memory.knownTrees.insert(best.entries.front().topology);
  }

  // Returns whether there is a better tree.
  bool Find() {
    constexpr int kFewTaxa = 20;  // with more of them, so many fits take long and hardly ever help
    const bool isSmall = tr_.ntips <= kFewTaxa;
    recallBestTree(best_, 1, tr_);
    if (MoveShrunkNodes(tr_) && Adopt(tr_, best_)) return true;
    if (isSmall && TryInterchanges(tr_, best_)) return true;
    if (!isSmall && !IsHeldBack(tr_, adef_, best_)) return false;
    return TryMovedGroups() || TryGroupings(isSmall ? 30 : 10);
  }

 private:
  bool TryMovedGroups() {
    constexpr int kMostTrees = 5;
    recallBestTree(best_, 1, tr_);
    bestTreeList moved(kMostTrees);
    ListMovedGroups(tr_, moved);
    for (int rank = 1; rank <= moved.count(); ++rank) {
      recallBestTree(moved, rank, tr_);
      if (IsNew(moved.entries[rank - 1].topology) && SearchOn()) return true;
    }
    return false;
  }

  bool TryGroupings(int tries) {
    for (int i = 0; i < tries; ++i) {
      recallBestTree(best_, 1, tr_);
      if (!RegroupTree(tr_, memory_.random) || !IsNew(HashOfTopology(tr_))) continue;
      FitFromDefaultLengths(tr_);
      if (SearchOn()) return true;
    }
    return false;
  }

  bool IsNew(std::uint64_t topology) { return memory_.knownTrees.insert(topology).second; }

  // Sweeps from the tree in `tr_` as long as that can lead to a better tree than the best. Returns
  // whether it does.
  bool SearchOn() {
    const double wanted = best_.entries.front().tree.likelihood;
    double before = tr_.likelihood;
    SweepSeries sweeps(tr_, adef_, 20);
    while (sweeps.Run(1, adef_.bestRearrangement)) {
      const bestTreeList::Entry& reached = sweeps.Best();
      if (!IsNew(reached.topology)) return false;
      // A sweep hardly ever brings more than the one before it.
      if (2.0 * reached.tree.likelihood - before < wanted) return false;
      before = reached.tree.likelihood;
    }
    sweeps.TakeBest();
    MoveShrunkNodes(tr_);
    return Adopt(tr_, best_);
  }

  treeInstance& tr_;
  const analysisDef& adef_;
  bestTreeList& best_;
  EscapeMemory& memory_;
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
  memory.random.seed(1);  // not the groupings that the search has tried
  while (EscapeConstraint(tr, adef, best, memory)) {
  }
}

}  // namespace tarpan

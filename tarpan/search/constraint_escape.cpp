#include "tarpan/search/constraint_escape.hpp"

#include <algorithm>
#include <cstdint>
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
      : tr_(tr), adef_(adef), best_(best), memory_(memory) {}

  // Returns whether there is a better tree.
  bool Find() {
    bool improved = false;
    while (best_.entries.front().topology != memory_.deadEnd) {
      memory_.deadEnd = best_.entries.front().topology;
      memory_.knownTrees.insert(memory_.deadEnd);
      improved |= FindNext();
    }
    return improved;
  }

 private:
  bool FindNext() {
    constexpr int kFewTaxa = 20;  // with more of them, so many fits take long and hardly ever help
    const bool isSmall = tr_.ntips <= kFewTaxa;
    recallBestTree(best_, 1, tr_);
    if (MoveShrunkNodes(tr_) && Adopt(tr_, best_)) return true;
    if (isSmall && TryInterchanges(tr_, best_)) return true;
    return TryMovedGroups() || TryOtherStarts();
  }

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

  // Half of them have parts in common with the best tree. Even if they all lead to that one, the
  // next can still lead to a better tree.
  bool TryOtherStarts() {
    constexpr double kMostLoss = 20.0;  // hardly any search makes up for more
    // With many taxa, each takes long.
    const int tries = std::clamp(800 / tr_.ntips, 10, 40);
    for (int i = 0; i < tries; ++i) {
      recallBestTree(best_, 1, tr_);
      if (i % 2 == 0) {
        ScrambleTree(tr_, memory_.random);
      } else if (!RegroupTree(tr_, memory_.random)) {
        continue;
      }
      FitFromDefaultLengths(tr_);
      MakeFastMoves(tr_, adef_.bestRearrangement, adef_);
      if (tr_.likelihood < best_.entries.front().tree.likelihood - kMostLoss) continue;
      if (IsNew(HashOfTopology(tr_)) && SearchOn()) return true;
    }
    return false;
  }

  bool IsNew(std::uint64_t topology) { return memory_.knownTrees.insert(topology).second; }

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
        if (!IsNew(reached.topology)) return false;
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

#include "tarpan/search/constraint_escape.hpp"

#include <utility>
#include <vector>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/parsimony/regrouping.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/search/sweep_series.hpp"
#include "tarpan/trees/group_constraint.hpp"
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

bool TryGroupings(treeInstance& tr, const analysisDef& adef, bestTreeList& best,
                  std::mt19937& random, int tries) {
  for (int i = 0; i < tries; ++i) {
    recallBestTree(best, 1, tr);
    if (!RegroupTree(tr, random)) continue;
    FitFromDefaultLengths(tr);
    SweepSeries sweeps(tr, adef, 20);
    while (sweeps.Run(1, adef.bestRearrangement)) {
    }
    sweeps.TakeBest();
    if (Adopt(tr, best)) return true;
  }
  return false;
}

}  // namespace

bool EscapeConstraint(treeInstance& tr, const analysisDef& adef, bestTreeList& best,
                      std::mt19937& random) {
  constexpr int kFewTaxa = 20;  // with more of them, so many fits take long and hardly ever help
  if (HasFreeMoves(tr)) return false;
  const bool isSmall = tr.ntips <= kFewTaxa;
  const bool improved = (isSmall && TryInterchanges(tr, best)) ||
                        ((isSmall || IsHeldBack(tr, adef, best)) &&
                         TryGroupings(tr, adef, best, random, isSmall ? 30 : 10));
  recallBestTree(best, 1, tr);
  return improved;
}

void EscapeConstraint(treeInstance& tr, const analysisDef& adef) {
  if (HasFreeMoves(tr)) return;
  bestTreeList best(1);
  saveBestTree(best, tr);
  std::mt19937 random(1);  // not the groupings that the search has tried
  while (EscapeConstraint(tr, adef, best, random)) {
  }
}

}  // namespace tarpan

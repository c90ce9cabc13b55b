#include "tarpan/search/thorough_search.hpp"

#include <algorithm>
#include <cmath>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/newton.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/search/search_effort.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

// One Newton step on each branch from p on, down to `depth` branches away.
void qsmoothLocal(treeInstance& tr, nodeptr p, int depth) {
  if (depth == 0) return;
  const std::vector<double> before(p->z, p->z + tr.numBranches);
  hookup(p, p->back, makenewzGeneric(tr, p, p->back, before, 1, false));
  if (isTip(p->number, tr.mxtips)) return;
  qsmoothLocal(tr, p->next->back, depth - 1);
  qsmoothLocal(tr, p->next->next->back, depth - 1);
  newviewGeneric(tr, p);
}

// Fits the branches around the node of p, then evaluates the tree.
void quickSmoothLocal(treeInstance& tr, nodeptr p, int depth) {
  nodeptr q = p;
  do {
    qsmoothLocal(tr, q->back, depth - 1);
    q = q->next;
  } while (q != p);
  evaluateGeneric(tr, p);
}

}  // namespace

void treeOptimizeThorough(treeInstance& tr, sprState& state, int lo, int hi) {
  constexpr int kDepth = 3;
  constexpr int kFirstTrials = 10;  // moves that are made however bad they look
  constexpr double kHope = 10.0;    // times the most that the fit after a move has gained
  nodeRectifier(tr);
  hi = std::min(hi, tr.ntips - 3);
  state.moveBaseLH = state.bestMoveLH = tr.likelihood;
  state.cutoffThreshold = WideCutoff(tr);
  savedTopology before;
  int trials = 0;
  double largestGain = 0.0;
  for (int i = 1; i <= 2 * tr.mxtips - 2; ++i) {
    const double mostLoss = trials < kFirstTrials ? -unlikely : kHope * largestGain;
    state.leastUsefulLH = state.moveBaseLH - std::min(mostLoss, ChooseEffort(tr).mostLoss);
    rearrangeBIG(tr, state, tr.nodep[i], lo, hi);
    if (state.subtreeBestLH <= state.leastUsefulLH) continue;
    tr.likelihood = state.moveBaseLH;
    SaveTopology(tr, before);
    restoreTreeFast(tr, state);
    quickSmoothLocal(tr, state.bestInsertBranch, kDepth);
    ++trials;
    largestGain = std::max(largestGain, std::abs(tr.likelihood - state.subtreeBestLH));
    // Even a move that looked good can end here: single Newton steps may go too far.
    if (tr.likelihood < state.moveBaseLH) {
      RecallTopology(before, tr);
      onlyInitrav(tr, tr.start);
    }
    state.moveBaseLH = state.bestMoveLH = tr.likelihood;
  }
}

}  // namespace tarpan

/*
 * Collects trees that one subtree move makes, from all nodes or only near changes. ListMoves runs
 * rearrangeBIG from the chosen nodes, and the state carries the threshold and the list to it.
 * SearchNearChanges first fits the branches around the changes, gives up if the tree stays far
 * behind, and otherwise goes on with ListNearMoves.
 */
#include "tarpan/search/neighbour_search.hpp"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/search/candidate_fits.hpp"
#include "tarpan/search/search_effort.hpp"

namespace tarpan {
namespace {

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
  // The list belongs to the caller, so the state must not keep pointing to it.
  state.usefulTrees = nullptr;
}

}  // namespace

void ListNeighbours(treeInstance& tr, sprState& state, int hi, double loss, bestTreeList& list) {
  resetBestTree(list);
  BeginSweep(tr, state);
  // Takes tr.likelihood as it stands, so the tree must have been evaluated.
  ListMoves(tr, state, hi, tr.likelihood - loss, list, [](nodeptr) { return true; });
}

void ListNearMoves(treeInstance& tr, sprState& state, int hi, const savedTopology& other,
                   double least, bestTreeList& list) {
  std::vector<std::uint8_t> hasChanged(tr.nodep.size());
  for (std::size_t i = 0; i < other.links.size(); i += 2) {
    const nodeptr p = other.links[i], q = other.links[i + 1];
    // Links lie in pairs; a pair that is no longer joined marks both its nodes.
    if (p->back != q) hasChanged[p->number] = hasChanged[q->number] = 1;
  }
  BeginSweep(tr, state);
  ListMoves(tr, state, hi, least, list,
            [&](nodeptr p) { return hasChanged[p->number] || hasChanged[p->back->number]; });
}

void SearchNearChanges(treeInstance& tr, sprState& state, int hi, const savedTopology& other,
                       double mostLoss, bestTreeList& list) {
  constexpr double kSmallLoss = 0.5;
  MovingBranches moving = FindChanges(tr, other);
  // Only where little is missing are more rounds worth their time.
  for (const double loss : {mostLoss, kSmallLoss, kSmallLoss, 0.0}) {
    // With the other at -1000 and mostLoss 2.5, -1002 after the first round allows a second. If
    // that brings only -1001, the loop ends, since more than 0.5 is missing, but the tree still
    // passes the test below.
    SmoothMoving(tr, moving, 1);
    evaluateGeneric(tr, tr.start);
    if (tr.likelihood < other.likelihood - loss) break;
  }
  if (tr.likelihood < other.likelihood - mostLoss) return;
  const double better = other.likelihood + kSmallestGain;
  if (tr.likelihood > better) saveBestTree(list, tr);
  ListNearMoves(tr, state, hi, other, better, list);
}

}  // namespace tarpan

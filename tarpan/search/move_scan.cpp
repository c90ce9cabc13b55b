/*
 * Finds the best single subtree move by trying them in turn, and can make it. FindBestMove offers
 * both ends of a branch at each node to MoveScan, which walks outwards from the pruned node and
 * has PrunedTree score the branches it meets. The result points to records of the tree, so
 * executeInsert needs them linked as they were before the scan.
 */
#include "tarpan/search/move_scan.hpp"

#include <cstdio>

#include "tarpan/records/node_links.hpp"

namespace tarpan {
namespace {

class MoveScan {
 public:
  MoveScan(const treeInstance& tr, PrunedTree& prunedTree)
      : mxtips_(tr.mxtips), prunedTree_(prunedTree) {
    best_.bestMoveLH = tr.likelihood;
  }

  // Tries the subtree at p->back.
  void TryPlaces(nodeptr p, int minDistance, int maxDistance) {
    if (isTip(p->number, mxtips_) || minDistance > maxDistance) return;
    const nodeptr p1 = p->next->back;
    const nodeptr p2 = p->next->next->back;
    // Between two tips there is no other branch to go to.
    if (isTip(p1->number, mxtips_) && isTip(p2->number, mxtips_)) return;
    prunedTree_.Prune(p);
    TryBeyond(p, p1, minDistance, maxDistance);
    TryBeyond(p, p2, minDistance, maxDistance);
    prunedTree_.Restore(p);
  }

  const SubtreeMove& Best() const { return best_; }

 private:
  void TryBeyond(nodeptr p, nodeptr q, int minDistance, int maxDistance) {
    if (isTip(q->number, mxtips_) || maxDistance < 1) return;
    // With minDistance 2 the two nearest branches are passed but not scored; those beyond them
    // are.
    for (const nodeptr next : {q->next->back, q->next->next->back}) {
      if (minDistance <= 1) Try(p, next);
      TryBeyond(p, next, minDistance - 1, maxDistance - 1);
    }
  }

  void Try(nodeptr p, nodeptr q) {
    const double likelihood = prunedTree_.Score(p, q);
    // A tie keeps the earlier move, or none if the move only equals the tree as it is.
    if (likelihood <= best_.bestMoveLH) return;
    best_ = {likelihood, p, q};
    std::printf("%f %d %d\n", likelihood, q->number, p->number);
  }

  int mxtips_;
  PrunedTree& prunedTree_;
  SubtreeMove best_;
};

}  // namespace

SubtreeMove FindBestMove(const treeInstance& tr, PrunedTree& prunedTree, int maxDistance) {
  MoveScan scan(tr, prunedTree);
  for (int i = 1; i <= 2 * tr.mxtips - 2; ++i) {
    const nodeptr p = tr.nodep[i];
    scan.TryPlaces(p, 1, maxDistance);
    // The nearest places of this subtree give the same trees as those of the other one.
    scan.TryPlaces(p->back, 2, maxDistance);
  }
  return scan.Best();
}

void executeInsert(const SubtreeMove& move) {
  const nodeptr p = move.bestPruneNode;
  const nodeptr q = move.bestInsertBranch;
  // The neighbours of p are joined while p still links to them, and q->back is read before the
  // last line overwrites it.
  hookup_MULTI(p->next->back, p->next->next->back);
  hookup_MULTI(q->back, p->next);
  hookup_MULTI(q, p->next->next);
}

void hookup_MULTI(nodeptr p, nodeptr q) {
  p->back = q;
  q->back = p;
}

}  // namespace tarpan

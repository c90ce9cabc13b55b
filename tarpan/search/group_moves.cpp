/*
 * Moves the groups kept by the constraint to other places with other roots, and hands on at most
 * one tree for each. ListMovedGroups picks the branches and the side to move; GroupMover lists the
 * roots that the group could get, hangs it by each in turn, scans places for it and keeps the best
 * result. Hashes and records refer to the starting tree, so each trial begins by recalling it, and
 * each move ends that way.
 */
#include "tarpan/search/group_moves.hpp"

#include <limits>
#include <utility>
#include <vector>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/insertion_walk.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/search/spr_moves.hpp"
#include "tarpan/trees/group_constraint.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

class GroupMover {
 public:
  explicit GroupMover(treeInstance& tr) : tr_(tr), taxa_(ConstrainedTaxa(tr)) {
    SaveTopology(tr, start_);
  }

  // Puts the best tree with the group behind p in another place into the list.
  void Move(nodeptr p, bestTreeList& list) {
    // Emptied for each group, so that a poor group still gets its tree into the list beside a
    // better one.
    best_.entries.clear();
    roots_.clear();
    const nodeptr left = p->next->back, right = p->next->next->back;
    ListRoots(p, left, TaxaBehind(right));
    ListRoots(p, right, TaxaBehind(left));
    for (const nodeptr root : roots_) TryRoot(p, root);
    if (best_.count() > 0) {
      RecallTopology(best_.entries.front().tree, tr_);
      saveBestTree(list, tr_);
    }
    RecallTopology(start_, tr_);
  }

 private:
  TaxaHash TaxaBehind(nodeptr p) const { return taxa_[p - tr_.storage.nodes.data()]; }

  // The branches behind q by which the group behind p could hang.
  void ListRoots(nodeptr p, nodeptr q, TaxaHash near) {
    if (isTip(q->number, tr_.mxtips)) return;
    const nodeptr left = q->next->back, right = q->next->next->back;
    // `near` holds the taxa of the group left behind so far; the sets are disjoint, so ^ adds the
    // passed ones. In ((A,B),(C,D)) the way to A has C and D in `near` and passes B. If all may be
    // passed, the roots are A, B, C and D.
    for (const auto& [ahead, passed] : {std::pair{left, right}, std::pair{right, left}}) {
      const TaxaHash passedTaxa = TaxaBehind(passed);
      if (!MayPass(tr_, TaxaBehind(p->back), near, passedTaxa, TaxaBehind(ahead))) continue;
      roots_.push_back(ahead);
      ListRoots(p, ahead, near ^ passedTaxa);
    }
  }

  void TryRoot(nodeptr p, nodeptr root) {
    RecallTopology(start_, tr_);
    const nodeptr left = p->next->back, right = p->next->next->back;
    // Values of z multiply along a path: 0.9 and 0.8 join to 0.72.
    std::vector<double> joined(left->z, left->z + tr_.numBranches);
    for (int set = 0; set < tr_.numBranches; ++set) joined[set] *= right->z[set];
    hookup(left, right, joined);
    const std::vector<double> half = HalveBranch({root->z, root->z + tr_.numBranches});
    // Read before hookup changes root->back.
    const nodeptr other = root->back;
    hookup(p->next, root, half);
    hookup(p->next->next, other, half);
    evaluateGenericInitrav(tr_, tr_.start);

    sprState state;
    state.Thorough = true;
    state.cutoffThreshold = std::numeric_limits<double>::infinity();
    // A later root has to beat the best one so far.
    if (best_.count() > 0) state.leastUsefulLH = best_.entries.front().tree.likelihood;
    TryPlaces(tr_, state, p->back, tr_.ntips);
    if (state.subtreeBestLH > state.leastUsefulLH) restoreTopologyOnly(tr_, state, best_);
  }

  treeInstance& tr_;
  std::vector<TaxaHash> taxa_;  // behind each record of the tree at the start
  savedTopology start_;
  std::vector<nodeptr> roots_;
  bestTreeList best_{1};
};

}  // namespace

void ListMovedGroups(treeInstance& tr, bestTreeList& list) {
  const std::vector<TaxaHash> taxa = ConstrainedTaxa(tr);
  GroupMover mover(tr);
  for (const nodeptr p : markBranches(tr.start->back, tr.mxtips)) {
    const nodeptr q = p->back;
    if (isTip(p->number, tr.mxtips) || isTip(q->number, tr.mxtips)) continue;
    if (!KeepsBranch(tr, p, taxa)) continue;
    const bool isSmaller = markBranches(p, tr.mxtips).size() <= markBranches(q, tr.mxtips).size();
    mover.Move(isSmaller ? p : q, list);
  }
  // The links are those of the start again, but the vectors may still belong to the last tree
  // tried.
  onlyInitrav(tr, tr.start);
}

}  // namespace tarpan

#include "tarpan/parsimony/parsimony_spr.hpp"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <utility>

#include "tarpan/parsimony/scores.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/group_constraint.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

inline constexpr int kMaxDistance = 20;
inline constexpr int kMaxStates = 32;

struct Move {
  nodeptr pruned = nullptr;  // the node that moves, by its record that looks away from the subtree
  nodeptr branch = nullptr;  // where it goes
  int gain = 0;              // changes that this saves
};

// Finds the best move of a subtree without touching the tree, so each thread can have one.
class MoveFinder {
 public:
  MoveFinder(const treeInstance& tr, const std::vector<PackedBlock>& blocks,
             const std::vector<TaxaHash>& constrainedTaxa)
      : tr_(tr),
        blocks_(blocks),
        constrainedTaxa_(constrainedTaxa),
        maxDistance_(std::min(kMaxDistance, tr.ntips - 3)),
        joined_((kMaxDistance + 1) * kMaxStates * kBlockWords) {}

  // The best move of the two subtrees that meet at the branch of p.
  Move Find(nodeptr p);

 private:
  // A branch to try, by its end that looks away from where the subtree is.
  struct Target {
    nodeptr branch, sibling;
    int distance;
    int cost;
  };
  void TrySubtree(nodeptr p, int minDistance, Move& best);
  void TrySide(nodeptr p, nodeptr side, nodeptr otherSide, int minDistance, int limit, Move& best);
  void ListTargets(nodeptr p, int distance, TaxaHash near);
  void AddCosts(const PackedBlock& block, nodeptr subtree, nodeptr otherSide, int limit);
  void DropTargets(int limit);
  TaxaHash TaxaBehind(nodeptr p) const {
    return constrainedTaxa_.empty() ? 0 : constrainedTaxa_[p - tr_.storage.nodes.data()];
  }

  const treeInstance& tr_;
  const std::vector<PackedBlock>& blocks_;
  const std::vector<TaxaHash>& constrainedTaxa_;  // behind each record
  int maxDistance_;

  TaxaHash movedTaxa_ = 0;
  std::vector<Target> targets_;  // each before those behind it

  // For one block and each distance: what the present target has on its near side. That differs
  // from the set in the tree as far as the subtree can be felt there.
  struct Outside {
    const std::uint64_t* set = nullptr;
    bool hasChanged = false;
  };
  std::array<Outside, kMaxDistance + 1> outside_;
  std::vector<std::uint64_t> joined_;
};

Move MoveFinder::Find(nodeptr p) {
  Move best;
  TrySubtree(p, 1, best);
  // The nearest branches give the same trees as the first ones of the other subtree.
  TrySubtree(p->back, 2, best);
  return best;
}

// The subtree at p->back moves, and p with it.
void MoveFinder::TrySubtree(nodeptr p, int minDistance, Move& best) {
  if (isTip(p->number, tr_.mxtips)) return;
  movedTaxa_ = TaxaBehind(p->back);
  const nodeptr q = p->next->back;
  const nodeptr r = p->next->next->back;
  const int cost = InsertionCost(blocks_, p->back, q, r);
  TrySide(p, q, r, minDistance, cost - best.gain, best);
  TrySide(p, r, q, minDistance, cost - best.gain, best);
}

// Looks for a branch that costs less than `limit`.
void MoveFinder::TrySide(nodeptr p, nodeptr side, nodeptr otherSide, int minDistance, int limit,
                         Move& best) {
  if (limit <= 0) return;
  targets_.clear();
  ListTargets(side, 1, TaxaBehind(otherSide));
  for (Target& target : targets_) {
    if (target.distance < minDistance) target.cost = limit;
  }
  for (const PackedBlock& block : blocks_) {
    DropTargets(limit);
    AddCosts(block, p->back, otherSide, limit);
  }
  const auto cheapest = std::ranges::min_element(targets_, {}, &Target::cost);
  if (cheapest == targets_.end() || cheapest->cost >= limit) return;
  best = {p, cheapest->branch, best.gain + limit - cheapest->cost};
}

void MoveFinder::ListTargets(nodeptr p, int distance, TaxaHash near) {
  if (distance > maxDistance_ || isTip(p->number, tr_.mxtips)) return;
  const nodeptr q = p->next->back;
  const nodeptr r = p->next->next->back;
  for (const auto& [ahead, passed] : {std::pair{q, r}, std::pair{r, q}}) {
    const TaxaHash passedTaxa = TaxaBehind(passed);
    if (!MayPass(tr_, movedTaxa_, near, passedTaxa, TaxaBehind(ahead))) continue;
    targets_.push_back({ahead, passed, distance, 0});
    ListTargets(ahead, distance + 1, near ^ passedTaxa);
  }
}

void MoveFinder::AddCosts(const PackedBlock& block, nodeptr subtree, nodeptr otherSide, int limit) {
  const std::size_t size = block.SetWords();
  outside_[0] = {block.Set(otherSide), true};
  for (Target& target : targets_) {
    const Outside& nearer = outside_[target.distance - 1];
    Outside& outside = outside_[target.distance];
    outside = {block.Set(target.branch->back), false};
    if (nearer.hasChanged) {
      std::uint64_t* const joined = &joined_[target.distance * size];
      if (JoinSets(block.states, nearer.set, block.Set(target.sibling), outside.set, joined)) {
        outside = {joined, true};
      }
    }
    if (target.cost >= limit) continue;
    target.cost += block.weight * CountChanges(block.states, outside.set, block.Set(target.branch),
                                               block.Set(subtree));
  }
}

// Leaves out the targets that cost too much already, but for those on the way to others.
void MoveFinder::DropTargets(int limit) {
  auto kept = targets_.end();
  int nextDistance = 0;  // of the one that was kept last: larger when it lies behind this one
  for (auto target = targets_.end(); target != targets_.begin();) {
    --target;
    if (target->cost >= limit && nextDistance <= target->distance) continue;
    nextDistance = target->distance;
    *--kept = *target;
  }
  targets_.erase(targets_.begin(), kept);
}

class MoveRounds {
 public:
  MoveRounds(treeInstance& tr, std::vector<PackedBlock>& blocks)
      : tr_(tr),
        blocks_(blocks),
        finders_(tr.threads.Threads(), {tr, blocks, constrainedTaxa_}),
        checkedAt_(tr.storage.nodes.size()) {}

  // Goes once through all branches. Returns whether a subtree has moved.
  bool RunRound();

 private:
  int FindFirst(int first, int count, Move& move);
  void NoteTaxa() {
    if (!HasFreeMoves(tr_)) constrainedTaxa_ = ConstrainedTaxa(tr_);
  }

  treeInstance& tr_;
  std::vector<PackedBlock>& blocks_;
  std::vector<TaxaHash> constrainedTaxa_;
  std::vector<MoveFinder> finders_;  // one for each thread

  // The trees on the way have numbers. By record: the last one on which its branch had no move.
  int treeNumber_ = 1;
  std::vector<int> checkedAt_;
};

// Looks at `count` branches, from that of nodep[first] on, until one has a move that saves changes.
// Returns how many were looked at.
int MoveRounds::FindFirst(int first, int count, Move& move) {
  std::vector<Move> moves(count);
  std::atomic<int> found = count - 1;
  tr_.threads.RunItems(count, [&](int thread, int i) {
    const nodeptr p = tr_.nodep[first + i];
    int& checkedAt = checkedAt_[p - tr_.storage.nodes.data()];
    if (i > found || checkedAt == treeNumber_) return;
    moves[i] = finders_[thread].Find(p);
    if (moves[i].gain == 0) {
      checkedAt = treeNumber_;
      return;
    }
    int before = found;
    while (i < before && !found.compare_exchange_weak(before, i)) {
    }
  });
  move = moves[found];
  return found + 1;
}

bool MoveRounds::RunRound() {
  constexpr int kBranchesAtOnce = 256;
  const int end = 2 * tr_.mxtips - 1;
  bool hasMoved = false;
  nodeRectifier(tr_);
  NoteTaxa();
  for (int i = 1; i < end;) {
    Move move;
    i += FindFirst(i, std::min(kBranchesAtOnce, end - i), move);
    if (move.gain == 0) continue;
    removeNodeParsimony(tr_, blocks_, move.pruned);
    insertParsimony(tr_, blocks_, move.pruned, move.branch);
    NoteTaxa();
    ++treeNumber_;
    hasMoved = true;
  }
  return hasMoved;
}

}  // namespace

void MoveSubtrees(treeInstance& tr, std::vector<PackedBlock>& blocks) {
  MoveRounds rounds(tr, blocks);
  while (rounds.RunRound()) {
  }
}

}  // namespace tarpan

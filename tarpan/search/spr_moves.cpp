#include "tarpan/search/spr_moves.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <utility>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/insertion_walk.hpp"
#include "tarpan/likelihood/newton.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/search/search_effort.hpp"
#include "tarpan/trees/group_constraint.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

inline constexpr int kNewtonSteps = 10;

std::vector<double> BranchValues(const treeInstance& tr, nodeptr p) {
  return {p->z, p->z + tr.numBranches};
}

void Detach(nodeptr p) { p->next->back = p->next->next->back = nullptr; }

// Links p between these two as it was before it was pruned.
void LinkBetween(nodeptr p, nodeptr q, const std::vector<double>& zq, nodeptr r,
                 const std::vector<double>& zr) {
  hookup(p->next, q, zq);
  hookup(p->next->next, r, zr);
}

inline constexpr int kSmoothings = 32;
inline constexpr double kLeastMove = 0.001;  // of a branch value: moves are scored well enough then

void InsertThorough(treeInstance& tr, nodeptr p, nodeptr q) {
  const nodeptr r = q->back;
  const nodeptr s = p->back;
  const std::vector<double> start(tr.numBranches, defaultz);
  const auto fit = [&](nodeptr a, nodeptr b, const std::vector<double>& z) {
    std::vector<double> logs = makenewzGeneric(tr, a, b, z, kNewtonSteps, false);
    for (double& value : logs) value = std::log(std::max(value, zmin));
    return logs;
  };
  const std::vector<double> qr = fit(q, r, BranchValues(tr, q));
  const std::vector<double> qs = fit(q, s, start);
  const std::vector<double> rs = fit(r, s, start);

  std::vector<double> zq = start, zr = start, zs = start;
  for (int set = 0; set < tr.numBranches; ++set) {
    const std::array<double, 3> logs = SplitWays(qr[set], qs[set], rs[set]);
    zq[set] = std::exp(logs[0]);
    zr[set] = std::exp(logs[1]);
    zs[set] = std::exp(logs[2]);
  }
  LinkBetween(p, q, zq, r, zr);
  hookup(p, s, zs);
  newviewGeneric(tr, p);
  localSmooth(tr, p, kSmoothings, kLeastMove);
}

// Links p at q, with half of the branch on either side. The vector of p is out of date then.
void LinkFast(const treeInstance& tr, nodeptr p, nodeptr q) {
  const std::vector<double> half = HalveBranch(BranchValues(tr, q));
  LinkBetween(p, q, half, q->back, half);
}

// The branches just inside the subtree at s, by their ends there, that are fitted with the three at
// an insertion: see `bestInnerZ`.
std::vector<nodeptr> InnerBranches(const treeInstance& tr, nodeptr s) {
  if (HasFreeMoves(tr) || isTip(s->number, tr.mxtips)) return {};
  return {s->next, s->next->next};
}

std::vector<std::vector<double>> InnerValues(const treeInstance& tr, nodeptr s) {
  std::vector<std::vector<double>> values;
  for (const nodeptr inner : InnerBranches(tr, s)) values.push_back(BranchValues(tr, inner));
  return values;
}

void SetInnerValues(const treeInstance& tr, nodeptr s,
                    const std::vector<std::vector<double>>& values) {
  const std::vector<nodeptr> branches = InnerBranches(tr, s);
  for (std::size_t i = 0; i < branches.size(); ++i) {
    hookup(branches[i], branches[i]->back, values[i]);
  }
}

// A thorough insertion that begins like a fast one, which scored `fast`. It is given up, and false
// returned, as soon as the tree can hardly become better than `wanted`.
bool TryThorough(treeInstance& tr, nodeptr p, nodeptr q, double fast, double wanted) {
  std::vector<nodeptr> branches = InnerBranches(tr, p->back);
  branches.insert(branches.begin(), {p, p->next, p->next->next});
  LinkFast(tr, p, q);
  getxnode(p->next);  // away from the first branch to be fitted, so that the vector is made anew
  double before = fast;
  for (const double hope : {1.0, 3.0}) {  // how many times its last gain the fit may still bring
    SmoothBranches(tr, branches, 1);
    const double gain = std::abs(evaluateGeneric(tr, p->next->next) - before);
    if (tr.likelihood + hope * gain <= wanted) return false;
    before = tr.likelihood;
  }
  SmoothBranches(tr, branches, kSmoothings, kLeastMove);
  return true;
}

// Takes p out of the branch of q again, with the lengths from before it was inserted.
class InsertionUndo {
 public:
  InsertionUndo(const treeInstance& tr, nodeptr p, nodeptr q)
      : p_(p), q_(q), r_(q->back), zq_(BranchValues(tr, q)), zs_(BranchValues(tr, p)) {}
  ~InsertionUndo() {
    hookup(q_, r_, zq_);
    Detach(p_);
    hookup(p_, p_->back, zs_);
  }
  InsertionUndo(const InsertionUndo&) = delete;
  InsertionUndo& operator=(const InsertionUndo&) = delete;

 private:
  nodeptr p_, q_, r_;
  std::vector<double> zq_, zs_;
};

// Tries subtrees in other places. The tree stays as it is.
class InsertionScan {
 public:
  InsertionScan(treeInstance& tr, sprState& state, int hi) : tr_(tr), state_(state), hi_(hi) {
    if (!HasFreeMoves(tr)) constrainedTaxa_ = ConstrainedTaxa(tr);
  }

  // The subtree at p->back, in places from `lo` nodes away on.
  void Run(nodeptr p, int lo);

 private:
  // A branch to try, by its end that looks away from the gap.
  struct Place {
    nodeptr q;
    int distance;   // nodes between it and the gap
    TaxaHash near;  // the constrained taxa on the near side
  };
  TaxaHash TaxaBehind(nodeptr p) const {
    return constrainedTaxa_.empty() ? 0 : constrainedTaxa_[p - tr_.storage.nodes.data()];
  }
  void addTraverseBIG(nodeptr p, nodeptr side, nodeptr otherSide, int lo);
  void ListPlaces(nodeptr p, nodeptr q, int distance, TaxaHash near);
  void testInsertBIG(nodeptr p, nodeptr q);
  void TestThoroughly(nodeptr p, std::size_t mostPlaces);
  void TestPlace(nodeptr p, nodeptr q, double fast, double wanted);
  void NoteMove(nodeptr p, nodeptr q);
  bool PassesCutoff(double likelihood);

  treeInstance& tr_;
  sprState& state_;
  int hi_;
  std::vector<TaxaHash> constrainedTaxa_;
  std::vector<double> joinBranchZ_;  // of the branch where p was
  std::vector<Place> waiting_;
  using Score = std::pair<double, nodeptr>;
  std::vector<Score> scores_;  // of fast insertions, before thorough ones
};

void InsertionScan::Run(nodeptr p, int lo) {
  const nodeptr p1 = p->next->back;
  const nodeptr p2 = p->next->next->back;
  const std::vector<double> z1 = BranchValues(tr_, p1);
  const std::vector<double> z2 = BranchValues(tr_, p2);
  joinBranchZ_ = removeNodeBIG(tr_, p);
  addTraverseBIG(p, p1, p2, lo);
  addTraverseBIG(p, p2, p1, lo);
  // Few good places are far away.
  if (state_.Thorough) TestThoroughly(p, lo <= 2 ? state_.mostPlaces : 3);
  LinkBetween(p, p1, z1, p2, z2);
  newviewGeneric(tr_, p);
}

// Goes depth first, as the walk has to.
void InsertionScan::addTraverseBIG(nodeptr p, nodeptr side, nodeptr otherSide, int lo) {
  InsertionWalk walk(tr_, side, p->back);
  ListPlaces(p, side, 1, TaxaBehind(otherSide));
  while (!waiting_.empty()) {
    const Place place = waiting_.back();
    waiting_.pop_back();
    walk.GoTo(place.q, place.distance);
    const bool isNew = place.distance >= lo;  // the nearer ones were tried before
    if (isNew || (tr_.useSearchCutoff && HasFreeMoves(tr_))) {
      walk.Score();
      if (isNew) testInsertBIG(p, place.q);
      if (!PassesCutoff(tr_.likelihood)) continue;
    }
    if (place.distance < hi_) ListPlaces(p, place.q, place.distance + 1, place.near);
  }
}

void InsertionScan::ListPlaces(nodeptr p, nodeptr q, int distance, TaxaHash near) {
  if (isTip(q->number, tr_.mxtips)) return;
  const nodeptr left = q->next->back;
  const nodeptr right = q->next->next->back;
  for (const auto& [ahead, passed] : {std::pair{right, left}, std::pair{left, right}}) {
    const TaxaHash passedTaxa = TaxaBehind(passed);
    if (!MayPass(tr_, TaxaBehind(p->back), near, passedTaxa, TaxaBehind(ahead))) continue;
    waiting_.push_back({ahead, distance, near ^ passedTaxa});
  }
}

// Takes the score with p inserted at q. That may not be the last word: see TestThoroughly.
void InsertionScan::testInsertBIG(nodeptr p, nodeptr q) {
  if (state_.Thorough) {
    scores_.emplace_back(tr_.likelihood, q);
  } else {
    NoteMove(p, q);
  }
}

// The place that is best after a thorough insertion is hardly ever farther down the list of the
// fast ones, if it is any good.
void InsertionScan::TestThoroughly(nodeptr p, std::size_t mostPlaces) {
  const SearchEffort effort = ChooseEffort(tr_);
  if (scores_.size() > mostPlaces) {
    std::vector<Score> sorted = scores_;
    std::ranges::nth_element(sorted, sorted.begin() + mostPlaces, std::greater());
    std::erase_if(scores_, [&](const Score& score) { return score <= sorted[mostPlaces]; });
  }
  // The best place comes first, so that the others can be given up early. Those follow in their
  // order in the tree, which turns the fewest vectors.
  const auto best = std::ranges::max_element(scores_);
  if (best != scores_.end()) std::rotate(scores_.begin(), best, best + 1);
  double hope = state_.largestFit;  // what the fit may bring elsewhere
  const std::vector<std::vector<double>> innerZ = InnerValues(tr_, p->back);
  for (const auto& [fast, q] : scores_) {
    const double wanted = state_.usefulTrees != nullptr
                              ? state_.leastUsefulLH
                              : std::max(state_.subtreeBestLH, state_.leastUsefulLH);
    if (fast + hope <= wanted) continue;
    TestPlace(p, q, fast, wanted);
    if (!innerZ.empty()) {
      SetInnerValues(tr_, p->back, innerZ);
      newviewGeneric(tr_, p->back);
    }
    if (q == scores_.front().second) {
      const double gain = std::max(tr_.likelihood - fast, 0.0);
      hope = std::min(hope, effort.placeHope * gain + effort.placeMargin);
    }
  }
  scores_.clear();
}

// One thorough insertion. The lengths inside the subtree are changed then.
void InsertionScan::TestPlace(nodeptr p, nodeptr q, double fast, double wanted) {
  const InsertionUndo undo(tr_, p, q);
  if (!TryThorough(tr_, p, q, fast, wanted)) return;
  evaluateGeneric(tr_, p->next->next);  // where the vectors were turned last
  NoteMove(p, q);
  if (state_.usefulTrees != nullptr && tr_.likelihood > wanted) {
    saveBestTree(*state_.usefulTrees, tr_);
  }
}

void InsertionScan::NoteMove(nodeptr p, nodeptr q) {
  if (tr_.likelihood > state_.subtreeBestLH) {
    state_.subtreeBestLH = tr_.likelihood;
    state_.bestPruneNode = p;
    state_.bestInsertBranch = q;
    state_.bestJoinBranchZ = joinBranchZ_;
    if (state_.Thorough) {
      state_.bestInsertZQ = BranchValues(tr_, p->next);
      state_.bestInsertZR = BranchValues(tr_, p->next->next);
      state_.bestInsertZS = BranchValues(tr_, p);
      state_.bestInnerZ = InnerValues(tr_, p->back);
    }
  }
  state_.bestMoveLH = std::max(state_.bestMoveLH, tr_.likelihood);
}

// Whether to go on beyond an insertion.
bool InsertionScan::PassesCutoff(double likelihood) {
  const double drop = state_.moveBaseLH - likelihood;
  if (!tr_.useSearchCutoff || drop <= 0.0) return true;
  state_.cutoffDropSum += drop;
  ++state_.cutoffDropCount;
  return !(drop >= state_.cutoffThreshold);
}

// Links the best move, a thorough one, with the lengths that were fitted there. The vectors on both
// sides of its branch are out of date then.
void LinkFitted(const treeInstance& tr, const sprState& state) {
  const nodeptr p = state.bestPruneNode, q = state.bestInsertBranch;
  LinkBetween(p, q, state.bestInsertZQ, q->back, state.bestInsertZR);
  hookup(p, p->back, state.bestInsertZS);
  SetInnerValues(tr, p->back, state.bestInnerZ);
}

// Whether a branch lies that many nodes away from p, not counting the side of p->back.
bool HasPlaces(const treeInstance& tr, nodeptr p, int distance) {
  if (isTip(p->number, tr.mxtips)) return false;
  return distance == 0 || HasPlaces(tr, p->next->back, distance - 1) ||
         HasPlaces(tr, p->next->next->back, distance - 1);
}

}  // namespace

std::array<double, 3> SplitWays(double qr, double qs, double rs) {
  const double longest = std::log(zmax);
  const double half = 0.5 * (qr + qs + rs);
  if (half - rs > longest) return {longest, qr, qs};
  if (half - qs > longest) return {qr, longest, rs};
  if (half - qr > longest) return {qs, rs, longest};
  return {half - rs, half - qs, half - qr};
}

void BeginSweep(treeInstance& tr, sprState& state) {
  nodeRectifier(tr);
  state.moveBaseLH = state.bestMoveLH = tr.likelihood;
}

std::vector<double> removeNodeBIG(treeInstance& tr, nodeptr p) {
  const nodeptr p1 = p->next->back;
  const nodeptr p2 = p->next->next->back;
  std::vector<double> z = BranchValues(tr, p1);
  for (int set = 0; set < tr.numBranches; ++set) z[set] *= p2->z[set];
  z = makenewzGeneric(tr, p1, p2, z, kNewtonSteps, false);
  hookup(p1, p2, z);
  Detach(p);
  return z;
}

void insertBIG(treeInstance& tr, nodeptr p, nodeptr q, bool thorough) {
  if (thorough) {
    InsertThorough(tr, p, q);
  } else {
    LinkFast(tr, p, q);
    newviewGeneric(tr, p);
  }
}

void rearrangeBIG(treeInstance& tr, sprState& state, nodeptr p, int lo, int hi) {
  state.subtreeBestLH = unlikely;
  if (lo > hi) return;
  ShareWithFreeThreads(tr);
  InsertionScan scan(tr, state, hi);
  const nodeptr q = p->back;
  if (HasPlaces(tr, p, lo)) scan.Run(p, lo);
  // The nearest places of this subtree give the same trees as those of the other one.
  lo = std::max(lo, 2);
  if (HasPlaces(tr, q, lo)) scan.Run(q, lo);
}

void TryPlaces(treeInstance& tr, sprState& state, nodeptr p, int hi) {
  state.subtreeBestLH = unlikely;
  ShareWithFreeThreads(tr);
  if (HasPlaces(tr, p, 1)) InsertionScan(tr, state, hi).Run(p, 1);
}

void restoreTreeFast(treeInstance& tr, const sprState& state) {
  const nodeptr p = state.bestPruneNode;
  hookup(p->next->back, p->next->next->back, state.bestJoinBranchZ);
  if (state.Thorough && !HasFreeMoves(tr)) {
    LinkFitted(tr, state);
    if (!state.bestInnerZ.empty()) newviewGeneric(tr, p->back);
    newviewGeneric(tr, p);
  } else {
    insertBIG(tr, p, state.bestInsertBranch, state.Thorough);
  }
  if (state.Thorough) {
    evaluateGeneric(tr, p->next->next);
  } else {
    tr.likelihood = state.bestMoveLH;
  }
}

void restoreTopologyOnly(treeInstance& tr, const sprState& state, bestTreeList& list) {
  const nodeptr p = state.bestPruneNode;
  const nodeptr p1 = p->next->back;
  const nodeptr p2 = p->next->next->back;
  const nodeptr s = p->back;
  const std::vector<double> z1 = BranchValues(tr, p1);
  const std::vector<double> z2 = BranchValues(tr, p2);
  const std::vector<double> zs = BranchValues(tr, s);
  hookup(p1, p2, state.bestJoinBranchZ);
  const nodeptr q = state.bestInsertBranch;
  const nodeptr r = q->back;
  const std::vector<double> zq = BranchValues(tr, q);
  const std::vector<std::vector<double>> innerZ = InnerValues(tr, s);
  LinkFitted(tr, state);

  const double likelihood = std::exchange(tr.likelihood, state.subtreeBestLH);
  saveBestTree(list, tr);
  tr.likelihood = likelihood;

  hookup(q, r, zq);
  hookup(p, s, zs);
  SetInnerValues(tr, s, innerZ);
  LinkBetween(p, p1, z1, p2, z2);
}

}  // namespace tarpan

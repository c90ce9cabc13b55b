/*
 * Runs a quick search from setting up the model to writing the tree. After a starting tree and a
 * rough model fit, rounds of subtree moves and interchanges around inner branches follow until the
 * likelihood hardly changes. For each move a subtree is pruned, tried at places ever farther away,
 * and put back before the best place is applied. `state_` carries the best move and the score to
 * beat through these steps, so `tr` must have been evaluated when a pass begins.
 */
#include "tarpan/search/fast_search.hpp"

#include <algorithm>
#include <cmath>
#include <functional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/models/binary_model_file.hpp"
#include "tarpan/models/model_start.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/search/nni.hpp"
#include "tarpan/search/spr_moves.hpp"
#include "tarpan/start/model_fit.hpp"
#include "tarpan/start/starting_tree.hpp"
#include "tarpan/trees/newick_writer.hpp"

namespace tarpan {
namespace {

// A tested place, the branch between q and q->back. A null q means that none was tested.
struct Insertion {
  double likelihood = unlikely;
  nodeptr q = nullptr;
};

// Moves one subtree after the other. Each starts at the branches next to its place and goes on
// where it scores best.
class LinearMoves {
 public:
  LinearMoves(treeInstance& tr, bool veryFast) : tr_(tr), veryFast_(veryFast) {
    state_.Thorough = true;
  }

  // Returns the score of the tree.
  double linearSPRs();

 private:
  static constexpr int kMostSteps = 20;

  void MoveSubtree(nodeptr p);
  void GoOutwards(nodeptr p, std::span<Insertion> nearest);
  Insertion testInsertFast(nodeptr p, nodeptr q, bool thorough);
  void insertBeyond(nodeptr p, nodeptr q);
  void TestBestThoroughly(nodeptr p);

  treeInstance& tr_;
  bool veryFast_;
  sprState state_;
  std::vector<Insertion> insertions_;  // of the present subtree
};

// All ends of the branches at inner nodes, those of a node together.
std::vector<nodeptr> getSubtreeRoots(const treeInstance& tr) {
  // Collected before the pass because the moves relink branches, while the records themselves stay
  // where they are.
  std::vector<nodeptr> roots;
  std::vector<nodeptr> waiting = {tr.start->back};
  while (!waiting.empty()) {
    const nodeptr p = waiting.back();
    waiting.pop_back();
    if (isTip(p->number, tr.mxtips)) continue;
    roots.insert(roots.end(), {p, p->next, p->next->next});
    waiting.insert(waiting.end(), {p->next->next->back, p->next->back});
  }
  return roots;
}

double LinearMoves::linearSPRs() {
  state_.moveBaseLH = state_.bestMoveLH = tr_.likelihood;
  for (const nodeptr p : getSubtreeRoots(tr_)) {
    // Between two tips only a single branch remains without the subtree, so it has nowhere else to
    // go.
    const bool isFixed =
        isTip(p->next->back->number, tr_.mxtips) && isTip(p->next->next->back->number, tr_.mxtips);
    if (!isFixed) MoveSubtree(p);
  }
  return state_.moveBaseLH;
}

void LinearMoves::MoveSubtree(nodeptr p) {
  const nodeptr p1 = p->next->back;
  const nodeptr p2 = p->next->next->back;
  const std::vector<double> z1(p1->z, p1->z + tr_.numBranches);
  const std::vector<double> z2(p2->z, p2->z + tr_.numBranches);
  insertions_.clear();
  state_.bestJoinBranchZ = removeNodeBIG(tr_, p);
  std::vector<Insertion> nearest;
  for (const nodeptr side : {p1, p2}) {
    if (isTip(side->number, tr_.mxtips)) continue;
    for (const nodeptr q : {side->next->back, side->next->next->back}) {
      // The very fast search tests every place thoroughly but follows few. The slower one only
      // ranks places here, and TestBestThoroughly then decides among the best.
      nearest.push_back(testInsertFast(p, q, veryFast_));
    }
  }
  GoOutwards(p, nearest);
  if (!veryFast_) TestBestThoroughly(p);
  // The old links and lengths come back even if a better place was found. The move is made
  // afterwards, from the whole tree.
  hookup(p->next, p1, z1);
  hookup(p->next->next, p2, z2);
  newviewGeneric(tr_, p);
  if (state_.bestMoveLH <= state_.moveBaseLH) return;
  restoreTreeFast(tr_, state_);
  state_.moveBaseLH = state_.bestMoveLH = tr_.likelihood;
}

Insertion LinearMoves::testInsertFast(nodeptr p, nodeptr q, bool thorough) {
  const nodeptr r = q->back;
  const nodeptr s = p->back;
  const std::vector<double> zq(q->z, q->z + tr_.numBranches);
  const std::vector<double> zs(p->z, p->z + tr_.numBranches);
  insertBIG(tr_, p, q, thorough);
  evaluateGeneric(tr_, thorough ? p->next->next : p);
  // Quick scores never count as a move, they only rank the places.
  if (thorough && tr_.likelihood > state_.bestMoveLH) {
    state_.bestMoveLH = tr_.likelihood;
    state_.bestPruneNode = p;
    state_.bestInsertBranch = q;
  }
  // Takes the subtree out again and resets the lengths, so that the next test starts from the same
  // pruned tree.
  hookup(q, r, zq);
  p->next->back = p->next->next->back = nullptr;
  hookup(p, s, zs);
  insertions_.push_back({tr_.likelihood, q});
  return insertions_.back();
}

// Goes on from the best of these places, and in the slower search from the next ones until nine
// tenths of the likelihood are covered.
void LinearMoves::GoOutwards(nodeptr p, std::span<Insertion> nearest) {
  constexpr double kEnough = 0.9;
  std::ranges::stable_sort(nearest, std::greater(), &Insertion::likelihood);
  double all = 0.0;
  // Likelihoods relative to the best, which keeps exp() from underflowing for all of them. Scores
  // of -100, -101, -103 and -110 have shares of about 0.71, 0.26, 0.04 and 0, so the slower search
  // stops after the second, at 0.96.
  const auto weigh = [&](const Insertion& place) {
    return std::exp(place.likelihood - nearest.front().likelihood);
  };
  for (const Insertion& place : nearest) all += weigh(place);
  double covered = 0.0;
  for (const Insertion& place : nearest) {
    insertBeyond(p, place.q);
    covered += weigh(place) / all;
    if (veryFast_ || covered > kEnough) return;
  }
}

// Tests the two branches beyond q, then those beyond the better one, and so on. The slower search
// follows both where neither is much better.
void LinearMoves::insertBeyond(nodeptr p, nodeptr q) {
  constexpr double kClearlyBetter = 0.9;
  std::vector<std::pair<nodeptr, int>> waiting = {{q, kMostSteps}};
  while (!waiting.empty()) {
    const auto [from, steps] = waiting.back();
    waiting.pop_back();
    if (steps == 0 || isTip(from->number, tr_.mxtips)) continue;
    // `worse` takes each new score and is swapped if it wins. With only one place to test, it ends
    // up with a null q.
    Insertion better, worse;
    for (const nodeptr beyond : {from->next->next->back, from->next->back}) {
      if (isTip(beyond->number, tr_.mxtips)) continue;
      worse = testInsertFast(p, beyond, veryFast_);
      if (worse.likelihood > better.likelihood) std::swap(better, worse);
    }
    if (better.q == nullptr) continue;
    const double weight = 1.0 / (1.0 + std::exp(worse.likelihood - better.likelihood));
    // The weight is the better one's share of the two likelihoods. A lead of 1 gives 0.73, so both
    // are followed; a lead of 3 gives 0.95, and the worse is dropped. It is pushed first, so the
    // better one is taken up before it.
    if (!veryFast_ && worse.q != nullptr && weight < kClearlyBetter) {
      waiting.emplace_back(worse.q, steps - 1);
    }
    waiting.emplace_back(better.q, steps - 1);
  }
}

void LinearMoves::TestBestThoroughly(nodeptr p) {
  constexpr std::size_t kMostPlaces = 20;
  // Taken out of the member because testInsertFast appends to it, which would invalidate the loop
  // below.
  std::vector<Insertion> places = std::exchange(insertions_, {});
  std::ranges::stable_sort(places, std::greater(), &Insertion::likelihood);
  places.resize(std::min(places.size(), kMostPlaces));
  for (const Insertion& place : places) testInsertFast(p, place.q, true);
}

void WriteTree(const treeInstance& tr) {
  const std::string path = ResultPath("fastTree");
  WriteWhole(path, Tree2String(tr, tr.start->back));
  printBothOpen("Tarpan fast tree written to file: %s\n", path.c_str());
}

}  // namespace

void fastSearch(treeInstance& tr, const analysisDef& adef) {
  constexpr double kSmallestChange = 0.5;
  const auto seconds = [&] { return gettime() - tr.masterTime; };
  initModel(tr, adef);
  printBothOpen("Time after init : %f\n", seconds());
  getStartingTree(tr, adef);
  if (adef.parsimonyTreeOnly) return;
  printBothOpen("Time after init and starting tree: %f\n", seconds());
  FitModel(tr, adef, false, true, 10.0);
  printBothOpen("Time after init, starting tree, mod opt: %f\n", seconds());
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    printBothOpen("Partion %d number of Cats: %d\n", model,
                  tr.partitionData[model].numberOfCategories);
  }

  LinearMoves moves(tr, adef.veryFastSearch);
  double before = 0.0;
  // Each round begins with the likelihood of the last evaluation. Changes count in both
  // directions: from -1000 to -999.4 another round follows, to -999.6 it ends.
  do {
    before = tr.likelihood;
    const double moved = moves.linearSPRs();
    evaluateGeneric(tr, tr.start);
    encapsulateNNIs(tr);
    evaluateGeneric(tr, tr.start);
    printBothOpen("LH after SPRs %f, after NNI %f\n", moved, tr.likelihood);
  } while (std::abs(tr.likelihood - before) > kSmallestChange);

  WriteTree(tr);
  writeBinaryModel(tr);
  printBothOpen("Total execution time: %f\n", seconds());
  printBothOpen("Good bye ... \n");
}

}  // namespace tarpan

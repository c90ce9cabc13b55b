#include "tarpan/search/move_chains.hpp"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <unordered_set>
#include <utility>
#include <vector>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/search/neighbour_search.hpp"
#include "tarpan/search/search_effort.hpp"
#include "tarpan/search/spr_moves.hpp"

namespace tarpan {
namespace {

class MoveChains {
 public:
  MoveChains(treeInstance& tr, bestTreeList& best)
      : tr_(tr),
        best_(best),
        start_(best.entries.front().tree.likelihood),
        known_({best.entries.front().topology}),
        waiting_({{best.entries.front().tree, 0}}) {
    moves_.Thorough = true;
    moves_.mostPlaces = 5;
    moves_.cutoffThreshold = WideCutoff(tr);
  }

  bool Follow(int mostSteps) {
    for (int step = 0; step < mostSteps && !waiting_.empty(); ++step) {
      const auto next = std::ranges::max_element(
          waiting_, {}, [](const Tree& waiting) { return waiting.fitted.likelihood; });
      std::swap(*next, waiting_.back());
      const std::size_t before = waiting_.back().before;
      passed_.push_back(std::move(waiting_.back().fitted));
      waiting_.pop_back();
      if (GoOn(before)) return true;
    }
    return false;
  }

 private:
  static constexpr double kMostLoss = 20.0;  // of a tree on the way: log units

  struct Tree {
    savedTopology fitted;
    std::size_t before;  // the place in `passed_` of the tree from which the last move led here
  };

  // Makes a further move from the last tree in `passed_`. Returns whether one leads to a better
  // tree than the best.
  bool GoOn(std::size_t before) {
    const bestTreeList found = ListMoves(passed_[before]);
    for (int rank = 1; rank <= found.count(); ++rank) {
      if (!known_.insert(found.entries[rank - 1].topology).second) continue;
      recallBestTree(found, rank, tr_);
      treeEvaluate(tr_, 0.25);
      if (tr_.likelihood - start_ > kSmallestGain) {
        saveBestTree(best_, tr_);
        return true;
      }
      if (tr_.likelihood < start_ - kMostLoss) continue;
      waiting_.push_back({{}, passed_.size() - 1});
      SaveTopology(tr_, waiting_.back().fitted);
    }
    return false;
  }

  bestTreeList ListMoves(const savedTopology& before) {
    constexpr double kMostFit = 3.0;  // log units that a fit of all lengths may bring
    constexpr int kMostTrees = 50;
    const double least = start_ - kMostLoss - kMostFit;
    bestTreeList found(kMostTrees);
    RecallTopology(passed_.back(), tr_);
    evaluateGenericInitrav(tr_, tr_.start);
    if (passed_.size() == 1) {
      ListNeighbours(tr_, moves_, tr_.ntips, start_ - least, found);
    } else {
      ListNearMoves(tr_, moves_, tr_.ntips, before, least, found);
    }
    return found;
  }

  treeInstance& tr_;
  bestTreeList& best_;
  double start_;  // its likelihood
  sprState moves_;
  std::unordered_set<std::uint64_t> known_;  // topologies
  std::vector<Tree> waiting_;
  std::vector<savedTopology> passed_;
};

}  // namespace

bool FollowMoves(treeInstance& tr, int mostSteps, bestTreeList& best) {
  return MoveChains(tr, best).Follow(mostSteps);
}

}  // namespace tarpan

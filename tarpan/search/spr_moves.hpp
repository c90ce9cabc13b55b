#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <map>
#include <unordered_map>
#include <utility>
#include <vector>

#include "tarpan/records/tree_records.hpp"
#include "tarpan/search/best_trees.hpp"
#include "tarpan/trees/group_constraint.hpp"

namespace tarpan {

// To prune p: the inner node of p leaves its place between p->next->back and p->next->next->back,
// with the subtree at p->back. To insert p at q: it goes into the branch between q and q->back.

// What thorough sweeps have learned about subtrees, by the hash of the taxa on one side of their
// branch: how much every tree that moves one of the two would lose at least.
struct SubtreeLoss {
  double least, likelihood;  // the latter of the tree at that time
};
using SubtreeLosses = std::unordered_map<std::uint64_t, SubtreeLoss>;

// What a search knows about the moves that it has tried. A new search begins with a new record.
struct sprState {
  // Whether the three branches at the most promising insertions are fitted before they are scored.
  // If not, the split branch just gets two halves.
  bool Thorough = false;

  double moveBaseLH = unlikely;     // of the tree as it is
  double bestMoveLH = unlikely;     // the same, or that of the best move that beats it
  double subtreeBestLH = unlikely;  // the best place for the subtree at hand, better or not

  double leastUsefulLH = unlikely;      // whether a place is worse than this doesn't matter
  bestTreeList* usefulTrees = nullptr;  // if any, gets the tree of every place that isn't
  std::size_t mostPlaces = 12;          // after fast insertions, so many of a subtree are fitted
  // What fitting the branches at a place may bring: others aren't fitted. The less, the faster, but
  // the more useful trees are missed.
  double largestFit = std::numeric_limits<double>::infinity();

  // The best of these moves, with the branch that pruning leaves behind and, if it was thorough,
  // the branches from p to q, to q's old neighbour and to the subtree.
  nodeptr bestPruneNode = nullptr, bestInsertBranch = nullptr;
  std::vector<double> bestJoinBranchZ, bestInsertZQ, bestInsertZR, bestInsertZS;
  // Where moves are constrained, also the two branches just inside the subtree. A small group that
  // the constraint holds together needs other lengths there in each place.
  std::vector<std::vector<double>> bestInnerZ;

  // With `useSearchCutoff`: nothing is tried beyond an insertion that costs this much. In a sweep
  // after another one it is what an insertion cost there on average.
  double cutoffThreshold = 0.0;
  double cutoffDropSum = 0.0;
  std::uint64_t cutoffDropCount = 0;
  bool isFirstSweep = true;
  bool halveCutoff = false;

  std::map<std::pair<int, int>, SubtreeLosses> sweepLosses;  // by the distances of the sweep
};

// The cutoff of a sweep that no other one has come before. It hardly ever hides a better tree.
// Where moves are constrained, the way to a better place can lead past much worse ones.
inline double WideCutoff(const treeInstance& tr) {
  return HasFreeMoves(tr) ? tr.likelihood / -1000.0 : std::numeric_limits<double>::infinity();
}

// To be called before a series of moves: those that count beat the tree as it is.
void BeginSweep(treeInstance& tr, sprState& state);

// Prunes p. Returns the fitted values of the branch that closes the gap.
std::vector<double> removeNodeBIG(treeInstance& tr, nodeptr p);

// The logarithms of three branches that meet, to q, r and s, from those of the ways between these.
// No branch gets a length below the least.
std::array<double, 3> SplitWays(double qr, double qs, double rs);

// Inserts p at q. The vector of p is up to date then.
void insertBIG(treeInstance& tr, nodeptr p, nodeptr q, bool thorough);

// Tries both subtrees that meet at the branch of p in all places whose distance lies between `lo`
// and `hi` nodes and that the constraints allow. The tree stays as it is.
void rearrangeBIG(treeInstance& tr, sprState& state, nodeptr p, int lo, int hi);

// The same for the subtree at p->back alone, from the nearest places on.
void TryPlaces(treeInstance& tr, sprState& state, nodeptr p, int hi);

// Makes the best move. `likelihood` is then what was found when it was tried, or after a thorough
// one that of the tree.
void restoreTreeFast(treeInstance& tr, const sprState& state);

// Saves the tree that the best move would give, a thorough one. The tree stays as it is.
void restoreTopologyOnly(treeInstance& tr, const sprState& state, bestTreeList& list);

}  // namespace tarpan

/*
 * Improves branch lengths by rounds of single Newton steps until they hardly move. There are two
 * ways to know when to stop. RepeatRounds visits a fixed choice of branches and uses the tree's
 * flags to drop each set of lengths once a whole round left it at rest. SmoothMoving keeps a mark
 * for each branch and returns only to those that moved or lie next to one that did. treeEvaluate
 * picks the second for a shared tree and the first for separate gene trees, then computes the
 * score.
 */
#include "tarpan/optimise/smoothing.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/newton.hpp"
#include "tarpan/likelihood/subtree_walk.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/records/node_links.hpp"

namespace tarpan {
namespace {

inline constexpr int kPasses = 32;

template <class Tree>
void UpdateBranch(treeInstance& tr, const Tree& tree, nodeptr p,
                  double smallestMove = kSmallestMove) {
  const nodeptr q = tree.Back(p);
  const std::vector<double> before(q->z, q->z + tr.numBranches);
  const std::vector<double> z = makenewzGeneric(tr, p, q, before, 1, tr.numBranches > 1);
  for (int set = 0; set < tr.numBranches; ++set) {
    if (tr.partitionConverged[set]) continue;
    // One branch that moves far enough keeps its set going for another round. Smaller moves are
    // stored too, but don't count.
    if (std::abs(z[set] - before[set]) > smallestMove) tr.partitionSmoothed[set] = 0;
    p->z[set] = q->z[set] = z[set];
  }
}

// Optimises each branch of a gene's tree once, from p's own down to the tips behind it.
void SmoothSubtree(treeInstance& tr, const GeneTree& tree, nodeptr p) {
  WalkSubtree(
      tree, p, tr.mxtips,
      [&](nodeptr q) {
        UpdateBranch(tr, tree, q);
        return true;
      },
      [&](nodeptr q) { newviewGenericMasked(tr, q); });
}

// All branches, each by its upper end, in the order that turns the fewest vectors.
std::vector<nodeptr> ListBranches(const treeInstance& tr) {
  std::vector<nodeptr> branches;
  const auto append = [&](nodeptr p) {
    branches.push_back(p);
    return true;
  };
  WalkSubtree(SharedTree(), tr.start->back, tr.mxtips, append, [](nodeptr) {});
  return branches;
}

// Sets that didn't move in this round have converged. True when that holds for all.
bool allSmoothed(treeInstance& tr) {
  bool all = true;
  for (int set = 0; set < tr.numBranches; ++set) {
    if (tr.partitionSmoothed[set]) {
      // A converged set is skipped by UpdateBranch, so its smoothed flag stays 1 in later rounds
      // and it can't hold up the others.
      tr.partitionConverged[set] = 1;
    } else {
      all = false;
    }
  }
  return all;
}

inline constexpr int kAllSets = -1;

// Up to `passes` rounds, until no branch moves any more. Only this set of branch lengths is to
// move, or all are.
template <class Round>
void RepeatRounds(treeInstance& tr, int passes, int only, const Round& round) {
  // With 3 sets and `only` = 1 the flags become 1, 0, 1: the other sets count as converged from
  // the start and keep their lengths.
  std::fill(tr.partitionConverged.begin(), tr.partitionConverged.end(), only != kAllSets);
  if (only != kAllSets) tr.partitionConverged[only] = 0;
  for (int pass = 0; pass < passes; ++pass) {
    std::fill(tr.partitionSmoothed.begin(), tr.partitionSmoothed.end(), 1);
    round();
    if (allSmoothed(tr)) break;
  }
  // Cleared for the next user of the tree, who would otherwise find sets that are skipped.
  std::fill(tr.partitionSmoothed.begin(), tr.partitionSmoothed.end(), 0);
  std::fill(tr.partitionConverged.begin(), tr.partitionConverged.end(), 0);
}

}  // namespace

void MovingBranches::Add(nodeptr p) {
  for (const nodeptr end : {p, p->back}) {
    nodeptr q = end;
    do {
      // Marks both ends, so Take can be asked from either. Between two inner nodes of three links
      // each, this covers five branches: p's own and two more at each end.
      moves_[q - nodes_] = moves_[q->back - nodes_] = 1;
      q = q->next;
    } while (q != end);
  }
}

bool MovingBranches::Take(nodeptr p) {
  const bool moves = moves_[p - nodes_] != 0;
  moves_[p - nodes_] = moves_[p->back - nodes_] = 0;
  return moves;
}

void SmoothBranches(treeInstance& tr, std::span<const nodeptr> branches, int passes,
                    double smallestMove) {
  RepeatRounds(tr, passes, kAllSets, [&] {
    for (const nodeptr p : branches) UpdateBranch(tr, SharedTree(), p, smallestMove);
  });
}

bool localSmooth(treeInstance& tr, nodeptr p, int passes, double smallestMove) {
  if (isTip(p->number, tr.mxtips)) return false;
  SmoothBranches(tr, std::array{p, p->next, p->next->next}, passes, smallestMove);
  return true;
}

bool localSmoothMulti(treeInstance& tr, nodeptr p, int passes, int model) {
  if (isTip(p->number, tr.mxtips)) return false;
  RepeatRounds(tr, passes, model, [&] {
    for (const nodeptr q : {p, p->next, p->next->next}) UpdateBranch(tr, GeneTree{model}, q);
  });
  return true;
}

void SmoothMoving(treeInstance& tr, MovingBranches& moving, int passes, double smallestMove) {
  const std::vector<nodeptr> branches = ListBranches(tr);
  for (int pass = 0; pass < passes; ++pass) {
    bool any = false;
    for (const nodeptr p : branches) {
      // The mark goes before the step, so that Add can set it again when the branch moves.
      // Neighbours later in the list are then visited in this same round, earlier ones in the
      // next.
      if (!moving.Take(p)) continue;
      any = true;
      const std::vector<double> before(p->z, p->z + tr.numBranches);
      const std::vector<double> z = makenewzGeneric(tr, p, p->back, before, 1, false);
      hookup(p, p->back, z);
      for (int set = 0; set < tr.numBranches; ++set) {
        if (std::abs(z[set] - before[set]) > smallestMove) moving.Add(p);
      }
    }
    // When the passes run out first, the branches still waiting stay in `moving` for the caller.
    if (!any) return;
  }
}

void smoothTree(treeInstance& tr, int passes) {
  MovingBranches moving(tr, true);
  SmoothMoving(tr, moving, passes);
}

void treeEvaluate(treeInstance& tr, double factor) {
  // Rounds down: a factor of 0.1 gives 3 rounds, and one below 1/32 gives none, which leaves just
  // the evaluation.
  const int passes = static_cast<int>(kPasses * factor);
  if (!tr.multiGene) {
    smoothTree(tr, passes);
  } else {
    for (int model = 0; model < tr.NumberOfModels(); ++model) {
      // Each gene has its own links and its own set of lengths, so its rounds start from its own
      // start node and move that set alone.
      RepeatRounds(tr, passes, model, [&] {
        SmoothSubtree(tr, GeneTree{model}, tr.startVector[model]->backs[model]);
      });
    }
  }
  evaluateGeneric(tr, tr.start);
}

}  // namespace tarpan

#include "tarpan/optimise/smoothing.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/newton.hpp"
#include "tarpan/likelihood/subtree_walk.hpp"
#include "tarpan/likelihood/updates.hpp"

namespace tarpan {
namespace {

inline constexpr int kPasses = 32;
inline constexpr double kSmallestMove = 0.00001;  // of a branch value; less counts as none

template <class Tree>
void UpdateBranch(treeInstance& tr, const Tree& tree, nodeptr p) {
  const nodeptr q = tree.Back(p);
  const std::vector<double> before(q->z, q->z + tr.numBranches);
  const std::vector<double> z = makenewzGeneric(tr, p, q, before, 1, tr.numBranches > 1);
  for (int set = 0; set < tr.numBranches; ++set) {
    if (tr.partitionConverged[set]) continue;
    if (std::abs(z[set] - before[set]) > kSmallestMove) tr.partitionSmoothed[set] = 0;
    p->z[set] = q->z[set] = z[set];
  }
}

// Optimises each branch once, from p's own down to the tips behind it.
template <class Tree>
void SmoothSubtree(treeInstance& tr, const Tree& tree, nodeptr p) {
  WalkSubtree(
      tree, p, tr.mxtips,
      [&](nodeptr q) {
        UpdateBranch(tr, tree, q);
        return true;
      },
      [&](nodeptr q) {
        if (tr.multiBranch) {
          newviewGenericMasked(tr, q);
        } else {
          newviewGeneric(tr, q);
        }
      });
}

// Sets that didn't move in this round have converged. True when that holds for all.
bool allSmoothed(treeInstance& tr) {
  bool all = true;
  for (int set = 0; set < tr.numBranches; ++set) {
    if (tr.partitionSmoothed[set]) {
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
  std::fill(tr.partitionConverged.begin(), tr.partitionConverged.end(), only != kAllSets);
  if (only != kAllSets) tr.partitionConverged[only] = 0;
  for (int pass = 0; pass < passes; ++pass) {
    std::fill(tr.partitionSmoothed.begin(), tr.partitionSmoothed.end(), 1);
    round();
    if (allSmoothed(tr)) break;
  }
  std::fill(tr.partitionSmoothed.begin(), tr.partitionSmoothed.end(), 0);
  std::fill(tr.partitionConverged.begin(), tr.partitionConverged.end(), 0);
}

}  // namespace

void update(treeInstance& tr, nodeptr p) { UpdateBranch(tr, SharedTree(), p); }

void SmoothBranches(treeInstance& tr, std::span<const nodeptr> branches, int passes) {
  RepeatRounds(tr, passes, kAllSets, [&] {
    for (const nodeptr p : branches) update(tr, p);
  });
}

bool localSmooth(treeInstance& tr, nodeptr p, int passes) {
  if (isTip(p->number, tr.mxtips)) return false;
  SmoothBranches(tr, std::array{p, p->next, p->next->next}, passes);
  return true;
}

bool localSmoothMulti(treeInstance& tr, nodeptr p, int passes, int model) {
  if (isTip(p->number, tr.mxtips)) return false;
  RepeatRounds(tr, passes, model, [&] {
    for (const nodeptr q : {p, p->next, p->next->next}) UpdateBranch(tr, GeneTree{model}, q);
  });
  return true;
}

void smoothTree(treeInstance& tr, int passes) {
  RepeatRounds(tr, passes, kAllSets, [&] {
    nodeptr p = tr.start;
    do {
      SmoothSubtree(tr, SharedTree(), p->back);
      p = p->next;
    } while (p != tr.start);
  });
}

void treeEvaluate(treeInstance& tr, double factor) {
  const int passes = static_cast<int>(kPasses * factor);
  if (!tr.multiGene) {
    smoothTree(tr, passes);
  } else {
    for (int model = 0; model < tr.NumberOfModels(); ++model) {
      RepeatRounds(tr, passes, model, [&] {
        SmoothSubtree(tr, GeneTree{model}, tr.startVector[model]->backs[model]);
      });
    }
  }
  evaluateGeneric(tr, tr.start);
}

}  // namespace tarpan

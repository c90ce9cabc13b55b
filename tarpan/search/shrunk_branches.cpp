/*
 * Finds groups of inner nodes joined by branches of almost no length and tries to settle each
 * group elsewhere. For every branch leading out of a group, the lengths are refitted from a start
 * close to that neighbour. The best tree so far is kept aside: a trial either replaces it or is
 * taken back, so that each trial begins from the best lengths. The topology stays the same
 * throughout.
 */
#include "tarpan/search/shrunk_branches.hpp"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/search/saved_trees.hpp"
#include "tarpan/search/search_effort.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

// Nodes with hardly any length between them, and the branches that lead away from them.
struct ShrunkNode {
  std::vector<nodeptr> inner, outer;
};

// Spreads outwards from p, each entry looking away from it. A branch is crossed if its value is at
// least 0.9999 in every set and its far end is no tip. Each crossing swaps one way out for two, so
// one shrunk branch gives 4 outer ones and two give 5.
ShrunkNode FindShrunkNode(const treeInstance& tr, nodeptr p) {
  constexpr double kNothing = 0.9999;  // a branch value
  ShrunkNode node;
  std::vector<nodeptr> waiting = {p, p->next, p->next->next};
  while (!waiting.empty()) {
    const nodeptr q = waiting.back(), r = q->back;
    waiting.pop_back();
    const bool isShrunk =
        !isTip(r->number, tr.mxtips) &&
        std::all_of(q->z, q->z + tr.numBranches, [](double z) { return z >= kNothing; });
    if (isShrunk) waiting.insert(waiting.end(), {r->next, r->next->next});
    (isShrunk ? node.inner : node.outer).push_back(q);
  }
  return node;
}

void FitFromNear(treeInstance& tr, const ShrunkNode& node, nodeptr neighbour) {
  constexpr double kNear = 0.98, kFar = 0.5;  // branch values
  constexpr int kSmoothings = 4;
  for (const nodeptr q : node.outer) {
    hookup(q, q->back, std::vector<double>(tr.numBranches, q == neighbour ? kNear : kFar));
  }
  evaluateGenericInitrav(tr, tr.start);
  std::vector<nodeptr> branches = node.outer;
  branches.insert(branches.end(), node.inner.begin(), node.inner.end());
  // The group's own branches settle first, before the whole tree is fitted.
  SmoothBranches(tr, branches, kSmoothings);
  treeEvaluate(tr, 0.1);
}

}  // namespace

bool MoveShrunkNodes(treeInstance& tr) {
  bool improved = false;
  savedTopology best;
  SaveTopology(tr, best);
  std::vector<std::uint8_t> isDone(tr.nodep.size());
  for (const nodeptr p : markBranches(tr.start->back, tr.mxtips)) {
    if (isTip(p->number, tr.mxtips) || isDone[p->number] != 0) continue;
    const ShrunkNode node = FindShrunkNode(tr, p);
    // Marks all nodes of the group, so that it isn't tried again from another member.
    for (const nodeptr q : node.inner) isDone[q->number] = isDone[q->back->number] = 1;
    if (node.inner.empty()) continue;
    for (const nodeptr neighbour : node.outer) {
      FitFromNear(tr, node, neighbour);
      if (tr.likelihood - best.likelihood > kSmallestGain) {
        improved = true;
        SaveTopology(tr, best);
      } else {
        RecallTopology(best, tr);
      }
    }
  }
  // Taking a trial back restores lengths and likelihood but not the vectors, so these are made
  // anew for the caller.
  onlyInitrav(tr, tr.start);
  return improved;
}

}  // namespace tarpan

/*
 * Keeps, for each block of columns, the set of states that a record sees through its node, and
 * counts changes from these sets. ComputeAllSets fills them in two passes; afterwards
 * insertParsimony and removeNodeParsimony relink the tree and let SpreadChange recompute sets only
 * as far as they differ. evaluateParsimony and InsertionCost just read the sets, so these must be
 * current by then.
 */
#include "tarpan/parsimony/scores.hpp"

#include <array>
#include <initializer_list>

#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

// A tip's record is its own ring, while an inner node has a ring of three.
bool IsInner(nodeptr p) { return p->next != p; }

// Computes what p sees. Returns whether it has changed.
bool ComputeSet(PackedBlock& block, nodeptr p) {
  return JoinSets(block.states, block.Set(p->next->back), block.Set(p->next->next->back),
                  block.Set(p), block.Set(p));
}

// What these records see has changed: brings the sets that look through them up to date. Most
// changes end after a few nodes.
void SpreadChange(PackedBlock& block, std::vector<nodeptr>& changed) {
  while (!changed.empty()) {
    // The node across from a changed record looks at it through its two other records. A tip has
    // none, so the change ends there.
    const nodeptr q = changed.back()->back;
    changed.pop_back();
    if (!IsInner(q)) continue;
    for (const nodeptr record : {q->next, q->next->next}) {
      if (ComputeSet(block, record)) changed.push_back(record);
    }
  }
}

}  // namespace

void ComputeAllSets(const treeInstance& tr, std::vector<PackedBlock>& blocks) {
  const std::vector<nodeptr> order = PostOrder(tr.start->back);
  tr.threads.RunItems(static_cast<int>(blocks.size()), [&](int /*thread*/, int i) {
    PackedBlock& block = blocks[i];
    for (const nodeptr p : order) {
      if (IsInner(p)) ComputeSet(block, p);
    }
    // Now parents come first: the two other records look back through p->back, whose set is ready
    // by then. For the first node that is the tip `start`.
    for (auto p = order.rbegin(); p != order.rend(); ++p) {
      if (!IsInner(*p)) continue;
      ComputeSet(block, (*p)->next);
      ComputeSet(block, (*p)->next->next);
    }
  });
}

std::int64_t evaluateParsimony(const treeInstance& tr, const std::vector<PackedBlock>& blocks) {
  const std::vector<nodeptr> order = PostOrder(tr.start->back);
  std::int64_t score = 0;
  for (const PackedBlock& block : blocks) {
    // One join for the branch at `start` and one for each inner node: with 4 taxa, 1 + 2 = 3
    // joins.
    std::int64_t changes =
        CountChanges(block.states, block.Set(tr.start), block.Set(tr.start->back));
    for (const nodeptr p : order) {
      if (!IsInner(p)) continue;
      changes +=
          CountChanges(block.states, block.Set(p->next->back), block.Set(p->next->next->back));
    }
    score += block.weight * changes;
  }
  return score;
}

int InsertionCost(const std::vector<PackedBlock>& blocks, nodeptr subtree, nodeptr a, nodeptr b) {
  int cost = 0;
  for (const PackedBlock& block : blocks) {
    cost +=
        block.weight * CountChanges(block.states, block.Set(a), block.Set(b), block.Set(subtree));
  }
  return cost;
}

void insertParsimony(const treeInstance& tr, std::vector<PackedBlock>& blocks, nodeptr p,
                     nodeptr q) {
  // Read before the first hookup, which overwrites q->back.
  const nodeptr r = q->back;
  hookupDefault(p->next, q, tr.numBranches);
  hookupDefault(p->next->next, r, tr.numBranches);
  std::vector<nodeptr> changed;
  for (PackedBlock& block : blocks) {
    for (const nodeptr record : {p, p->next, p->next->next}) {
      ComputeSet(block, record);
      // Pushed even if its set is unchanged, since the neighbours of p looked at other records
      // until now.
      changed.push_back(record);
    }
    SpreadChange(block, changed);
  }
}

void removeNodeParsimony(const treeInstance& tr, std::vector<PackedBlock>& blocks, nodeptr p) {
  const nodeptr q = p->next->back;
  const nodeptr r = p->next->next->back;
  hookupDefault(q, r, tr.numBranches);
  // Leaves the ring neighbours free, as insertParsimony expects them, while p->back keeps its
  // subtree.
  p->next->back = p->next->next->back = nullptr;
  std::vector<nodeptr> changed;
  for (PackedBlock& block : blocks) {
    // The sets of q and r look away from p and stay as they are, but each is new to the node
    // across the joined branch.
    changed.assign({q, r});
    SpreadChange(block, changed);
  }
}

}  // namespace tarpan

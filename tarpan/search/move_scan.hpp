#pragma once

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// A tree that is scored with a subtree in other places. To prune p: the inner node of p leaves its
// place, with the subtree at p->back.
class PrunedTree {
 public:
  virtual ~PrunedTree() = default;
  virtual void Prune(nodeptr p) = 0;
  // The log likelihood with the pruned p in the branch of q. The tree stays pruned.
  virtual double Score(nodeptr p, nodeptr q) = 0;
  // Puts p back where it was.
  virtual void Restore(nodeptr p) = 0;
};

struct SubtreeMove {
  double bestMoveLH = unlikely;
  nodeptr bestPruneNode = nullptr,
          bestInsertBranch = nullptr;  // null: none beats the tree as it is
};

// Tries once to move each subtree to every place up to `maxDistance` nodes away, and finds the best
// move. The tree has just been evaluated; it stays as it is.
SubtreeMove FindBestMove(const treeInstance& tr, PrunedTree& prunedTree, int maxDistance);

// Makes the move, but only links the nodes: lengths and trees of genes no longer fit then.
void executeInsert(const SubtreeMove& move);

// Joins two records, and leaves their lengths as they are.
void hookup_MULTI(nodeptr p, nodeptr q);

}  // namespace tarpan

#pragma once

#include <cstdint>
#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// "Behind p" is the part of the tree that is seen from p->back: p's node with all that hangs on its
// other branches. Trees can be as deep as they have taxa, so all of these walk in loops.

// Calls visit(record) for the nodes behind p, left before right, until it returns true. Inner nodes
// come up to three times, first from above. Returns whether the walk was ended.
template <class Visit>
bool VisitBehind(nodeptr p, const Visit& visit) {
  nodeptr record = p;
  while (!visit(record)) {
    if (record->next == p) return false;
    record = record->next->back;
  }
  return true;
}

// The records of all nodes behind p that look towards p: children before parents, left before
// right, p itself last.
std::vector<nodeptr> PostOrder(nodeptr p);

int countTips(nodeptr p, int mxtips);

// A tip behind p.
nodeptr findAnyTip(nodeptr p, int numberOfTips);

// Marks the tips behind p, by taxon number.
void markNodesInTree(nodeptr p, const treeInstance& tr, std::vector<std::uint8_t>& present);

// p, then every record behind p that looks away from it: one end of each branch.
std::vector<nodeptr> markBranches(nodeptr p, int mxtips);

// Lists the inner nodes in `nodep` from tip 1 on, parents before children, each by its record that
// looks towards tip 1. Nodes that the tree doesn't use come last. Tip 1 becomes `start`.
void nodeRectifier(treeInstance& tr);

}  // namespace tarpan

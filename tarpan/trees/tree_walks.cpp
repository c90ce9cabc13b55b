/*
 * Walks an unrooted tree of linked records without recursion. `next` leads round the records of
 * one node, `back` across a branch, and the `next` of a tip is the tip itself. Counting, marking
 * and relisting go through VisitBehind, while the functions that return lists keep their own stack
 * of records still to visit.
 */
#include "tarpan/trees/tree_walks.hpp"

#include <algorithm>

#include "tarpan/records/node_links.hpp"

namespace tarpan {

std::vector<nodeptr> PostOrder(nodeptr p) {
  // Parents before children, right before left, then turned round.
  std::vector<nodeptr> order;
  std::vector<nodeptr> waiting = {p};
  while (!waiting.empty()) {
    const nodeptr node = waiting.back();
    waiting.pop_back();
    order.push_back(node);
    if (node->next == node) continue;
    waiting.push_back(node->next->back);
    waiting.push_back(node->next->next->back);
  }
  std::ranges::reverse(order);
  return order;
}

int countTips(nodeptr p, int mxtips) {
  int count = 0;
  VisitBehind(p, [&](nodeptr node) {
    count += isTip(node->number, mxtips);
    return false;
  });
  return count;
}

nodeptr findAnyTip(nodeptr p, int numberOfTips) {
  while (!isTip(p->number, numberOfTips)) p = p->next->back;
  return p;
}

void markNodesInTree(nodeptr p, const treeInstance& tr, std::vector<std::uint8_t>& present) {
  VisitBehind(p, [&](nodeptr node) {
    if (isTip(node->number, tr.mxtips)) present[node->number] = true;
    return false;
  });
}

std::vector<nodeptr> markBranches(nodeptr p, int mxtips) {
  std::vector<nodeptr> branches = {p};
  std::vector<nodeptr> waiting = {p};
  while (!waiting.empty()) {
    const nodeptr node = waiting.back();
    waiting.pop_back();
    if (isTip(node->number, mxtips)) continue;
    branches.push_back(node->next);
    branches.push_back(node->next->next);
    waiting.push_back(node->next->next->back);
    waiting.push_back(node->next->back);
  }
  return branches;
}

void nodeRectifier(treeInstance& tr) {
  tr.start = tr.nodep[1];
  tr.rooted = false;
  const auto firstInner = tr.nodep.begin() + tr.mxtips + 1;
  // The walk overwrites this part of `nodep` from its front, so the old list is kept to find the
  // nodes that it never meets.
  const std::vector<nodeptr> before(firstInner, tr.nodep.end());
  std::vector<std::uint8_t> listed(tr.nodep.size());
  auto place = firstInner;
  VisitBehind(tr.start->back, [&](nodeptr node) {
    // An inner node comes up again through its other records; only the first, which looks towards
    // tip 1, may take a place.
    if (!isTip(node->number, tr.mxtips) && !listed[node->number]) {
      listed[node->number] = true;
      *place++ = node;
    }
    return false;
  });
  std::ranges::copy_if(before, place, [&](nodeptr node) { return !listed[node->number]; });
}

}  // namespace tarpan

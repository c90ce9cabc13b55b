#pragma once

#include <vector>

#include "tarpan/records/node_links.hpp"

namespace tarpan {

// The links of the tree that all partitions share.
struct SharedTree {
  nodeptr Back(nodeptr p) const { return p->back; }
  bool IsTurned(nodeptr p) const { return p->x; }
  void Turn(nodeptr p) const { getxnode(p); }
};

// Those of the tree of one gene (-C).
struct GeneTree {
  int model;
  nodeptr Back(nodeptr p) const { return p->backs[model]; }
  bool IsTurned(nodeptr p) const { return p->xs[model] != 0; }
  void Turn(nodeptr p) const { getxsnode(p, model); }
};

// Walks the subtree that begins with `top`, in the order of the rings. `enter` gets the upper
// record of each node, a tip's as well, and says whether to go on below it. `leave` gets that of an
// inner node again, after everything below it. Trees may be as deep as they have taxa.
template <class Tree, class Enter, class Leave>
void WalkSubtree(const Tree& tree, nodeptr top, int mxtips, const Enter& enter,
                 const Leave& leave) {
  std::vector<nodeptr> open;  // the nodes whose subtrees are being walked
  nodeptr p = top;
  while (true) {
    if (enter(p) && !isTip(p->number, mxtips)) {
      open.push_back(p);
      p = tree.Back(p->next);
      continue;
    }
    while (true) {
      if (open.empty()) return;
      const nodeptr above = tree.Back(p);
      if (above->next != open.back()) {
        p = tree.Back(above->next);
        break;
      }
      p = open.back();
      open.pop_back();
      leave(p);
    }
  }
}

}  // namespace tarpan

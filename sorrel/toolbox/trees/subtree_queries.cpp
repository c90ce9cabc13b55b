/*
 * Answers questions about parts of a tree by recursive walks that carry the node they came from,
 * so that they don't turn back, and about edges by comparing their ends or labels. Nothing in the
 * tree is changed.
 */
#include "sorrel/toolbox/trees/subtree_queries.hpp"

#include <algorithm>

#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

// Tips are found too.
bool Reaches(const Phylo_Node* a, const Phylo_Node* d, const Phylo_Node* target) {
  if (d == target) return true;
  if (d->is_tip) return false;
  return std::ranges::any_of(
      d->v, [&](const Phylo_Node* next) { return next != a && Reaches(d, next, target); });
}

// A tree has one way between two nodes, so at most one slot matches and the loop needs no early
// exit. Empty slots, as a tip has, are passed over, and `slot` keeps its value when nothing
// matches.
void FindDirection(const Phylo_Node* from, const Phylo_Node* to, int& slot) {
  for (int i = 0; i < 3; ++i) {
    if (from->v[i] != nullptr && Reaches(from, from->v[i], to)) slot = i;
  }
}

}  // namespace

int Get_Subtree_Size(const Phylo_Node* a, const Phylo_Node* d) {
  if (d->is_tip) return 1;
  int size = 0;
  for (const Phylo_Node* const next : d->v) {
    if (next != a) size += Get_Subtree_Size(d, next);
  }
  return size;
}

bool Found_In_Subtree(const Phylo_Node* a, const Phylo_Node* d, const Phylo_Node* target) {
  // Reaches would find a tip, so tips are turned away before the walk.
  return !target->is_tip && Reaches(a, d, target);
}

void Find_Mutual_Direction(const Phylo_Node* x, const Phylo_Node* y, int& dir_x, int& dir_y) {
  if (x == y) return;
  FindDirection(x, y, dir_x);
  FindDirection(y, x, dir_y);
}

Phylo_Node* Common_Nodes_Btw_Two_Edges(const Phylo_Edge* e1, const Phylo_Edge* e2) {
  // For the same edge given twice, this returns its `left` end.
  for (Phylo_Node* const end : {e1->left, e1->rght}) {
    if (end == e2->left || end == e2->rght) return end;
  }
  Sorrel_Printf("\n. First edge = %d (%d %d); Second edge = %d (%d %d)\n", e1->num, e1->left->num,
                e1->rght->num, e2->num, e2->left->num, e2->rght->num);
  InternalError();
}

Phylo_Edge* Find_Edge_With_Label(std::string_view label, Phylo_Tree& tree) {
  const auto match = std::ranges::find_if(tree.edges, [label](const Phylo_Edge& edge) {
    // A label has to match as a whole, and the result points into `tree.edges`.
    return std::ranges::find(edge.labels, label) != edge.labels.end();
  });
  return match == tree.edges.end() ? nullptr : &*match;
}

}  // namespace sorrel

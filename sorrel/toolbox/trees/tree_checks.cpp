/*
 * Checks and prints the structure of a tree for diagnosis. The order of side slots is tested edge
 * by edge, while paths and subtrees are printed by recursion, the line of a node coming before
 * those of the nodes behind it. The tree is left unchanged.
 */
#include "sorrel/toolbox/trees/tree_checks.hpp"

#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

// The slots in `dirs` are those of `end`'s two other neighbours, and the higher number has to come
// first. A tip has no such neighbours and passes.
bool AreOrdered(const Phylo_Node* end, const std::array<int, 2>& dirs) {
  return end->is_tip || end->v[dirs[0]]->num >= end->v[dirs[1]]->num;
}

}  // namespace

void Check_Dirs(const Phylo_Tree& tree) {
  for (const Phylo_Edge& edge : tree.edges) {
    const Phylo_Node* const left = edge.left;
    const Phylo_Node* const rght = edge.rght;
    if (!AreOrdered(left, edge.left_dirs)) {
      Sorrel_Printf("\n. Edge %d ; v1=%d v2=%d", edge.num, left->v[edge.left_dirs[0]]->num,
                    left->v[edge.left_dirs[1]]->num);
      InternalError();
    }
    if (!AreOrdered(rght, edge.rght_dirs)) {
      Sorrel_Printf("\n. Edge %d ; v3=%d v4=%d", edge.num, rght->v[edge.rght_dirs[0]]->num,
                    rght->v[edge.rght_dirs[1]]->num);
      InternalError();
    }
  }
}

void Check_Path(const Phylo_Node* a, const Phylo_Node* d, const Phylo_Tree& tree) {
  Sorrel_Printf("path---------\n");
  // The line is printed before this test, so both ends count: a path of three edges gives four
  // lines. The direction table must be filled for the tree as it stands.
  if (a != d) Check_Path(a->v[tree.dir_table.Slot(a->num, d->num)], d, tree);
}

void Print_Node(const Phylo_Node* a, const Phylo_Node* d) {
  // Stays -1 when `d` isn't a neighbour of `a`; the line then has no branch part.
  int dir = -1;
  for (int slot = 0; slot < 3; ++slot) {
    if (a->v[slot] == d) dir = slot;
  }
  Sorrel_Printf("Node nums = %3d %3d  (dir=%d);", a->num, d->num, dir);
  Sorrel_Printf("Node names = '%s' '%s' ; ", a->name.c_str(), d->name.c_str());
  if (dir >= 0) {
    const Phylo_Edge& edge = *a->b[dir];
    Sorrel_Printf("Branch num = %3d (%d %d) %f", edge.num, edge.left->num, edge.rght->num,
                  edge.len);
    if (edge.left->is_tip) Sorrel_Printf(" WARNING LEFT->TAX!");
  }
  Sorrel_Printf("\n");
  if (d->is_tip) return;
  for (const Phylo_Node* const next : d->v) {
    if (next != a) Print_Node(d, next);
  }
}

}  // namespace sorrel

/*
 * Walks a subtree recursively and calls the given update on its edges, in an order that has the
 * sides behind each edge ready before it is used.
 */
#include "sorrel/trees/side_walks.hpp"

namespace sorrel {

void UpdateFacingSides(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree, SideUpdate update) {
  if (d->is_tip) return;
  Phylo_Edge* back = nullptr;
  for (int slot = 0; slot < 3; ++slot) {
    if (d->v[slot] == a) {
      back = d->b[slot];
    } else {
      UpdateFacingSides(d, d->v[slot], tree, update);
    }
  }
  update(tree, back, d);
}

void UpdateAvertedSides(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree, SideUpdate update) {
  if (d->is_tip) return;
  for (int slot = 0; slot < 3; ++slot) {
    if (d->v[slot] == a) continue;
    // Builds on the edge back to `a` and on the facing side of the sibling subtree, so both must
    // be current before this walk.
    update(tree, d->b[slot], d);
    UpdateAvertedSides(d, d->v[slot], tree, update);
  }
}

}  // namespace sorrel

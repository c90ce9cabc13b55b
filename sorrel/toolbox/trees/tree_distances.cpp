/*
 * Spreads distances and ancestors outwards through a tree, each step building on the value of the
 * node or edge before it. The starting values have to be there first: the first edge's distances
 * for one walk, and for the root the shares that Update_Root_Pos computes. Walks from the root
 * handle the two sides of the root edge separately.
 */
#include "sorrel/toolbox/trees/tree_distances.hpp"

namespace sorrel {
namespace {

// `a` and `d` must be neighbours, or the search finds no end.
const Phylo_Edge* EdgeTowards(const Phylo_Node* a, const Phylo_Node* d) {
  int slot = 0;
  while (a->v[slot] != d) ++slot;
  return a->b[slot];
}

}  // namespace

void Get_Dist_Btw_Edges(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree) {
  if (d->is_tip) return;
  const Phylo_Edge* const before = EdgeTowards(a, d);
  for (int slot = 0; slot < 3; ++slot) {
    if (d->v[slot] == a) continue;
    Phylo_Edge* const edge = d->b[slot];
    edge->topo_dist = before->topo_dist + 1;
    edge->dist_btw_edges = before->dist_btw_edges + 0.5 * edge->len;
    Get_Dist_Btw_Edges(d, d->v[slot], tree);
  }
}

void Dist_To_Root(Phylo_Node* root, Phylo_Tree& tree) {
  for (int side = 0; side < 2; ++side) {
    Phylo_Node* const end = root->v[side];
    // This start value stays, because the null edge passed below adds nothing to it.
    end->dist_to_root = tree.root_node->nbr_len[side];
    Dist_To_Root_Pre(root, end, nullptr, tree);
  }
}

void Dist_To_Root_Pre(Phylo_Node* a, Phylo_Node* d, Phylo_Edge* edge, Phylo_Tree& tree) {
  if (edge != nullptr) d->dist_to_root = a->dist_to_root + edge->len;
  if (d->is_tip) return;
  for (int slot = 0; slot < 3; ++slot) {
    // The ends of the root edge are direct neighbours of each other, not of the root. Without the
    // second test, the walk would cross to the other side and overwrite its distances.
    if (d->v[slot] == a || d->b[slot] == tree.root_edge) continue;
    Dist_To_Root_Pre(d, d->v[slot], d->b[slot], tree);
  }
}

void Update_Root_Pos(Phylo_Tree& tree) {
  // A `root_pos` of -1 or less means the middle. With 0.25 and an edge of length 8, the root is 2
  // from its first end and 6 from the second.
  const double share = tree.root_pos > -1.0 ? tree.root_pos : 0.5;
  tree.root_node->nbr_len[0] = share * tree.root_edge->len;
  tree.root_node->nbr_len[1] = (1.0 - share) * tree.root_edge->len;
}

void Update_Ancestors(Phylo_Node* a, Phylo_Node* d, Phylo_Tree& tree) {
  d->anc = a;
  if (d->is_tip) return;
  for (int slot = 0; slot < 3; ++slot) {
    if (d->v[slot] == a || d->b[slot] == tree.root_edge) continue;
    Update_Ancestors(d, d->v[slot], tree);
  }
}

}  // namespace sorrel

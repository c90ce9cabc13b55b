/*
 * Fills a table of balanced average distances for each pair of nodes, each seen as the root of the
 * subtree that leads away from the other. An outer walk takes the nodes from the tips inwards, and
 * for each an inner walk covers all nodes on its far side, so the halves that an average needs are
 * ready before it. Refresh must run before the table is read.
 */
#include "sorrel/toolbox/search/subtree_distances.hpp"

namespace sorrel {

void SubtreeDistances::Refresh(const Phylo_Tree& tree) {
  table_.assign(tree.nodes.size(), std::vector<double>(tree.nodes.size()));
  PostOrder_v(tree.nodes[0].v[0], &tree.nodes[0]);
}

// Fills in the distances from `v`, and from all nodes behind it, to everything on the side of `up`.
void SubtreeDistances::PostOrder_v(const Phylo_Node* v, const Phylo_Node* up) {
  if (!v->is_tip) {
    for (const Phylo_Node* const next : v->v) {
      if (next != up) PostOrder_v(next, v);
    }
  }
  PostOrder_w(v, up, up, v);
}

void SubtreeDistances::PostOrder_w(const Phylo_Node* v, const Phylo_Node* up, const Phylo_Node* w,
                                   const Phylo_Node* from) {
  if (!w->is_tip) {
    for (const Phylo_Node* const next : w->v) {
      if (next != from) PostOrder_w(v, up, next, w);
    }
  }
  // The halves of an inner `v` were done by earlier outer steps. For a tip `v`, those of `w` were
  // filled by the recursion just above.
  const double distance = !v->is_tip   ? MeanOverHalves(v, up, w)
                          : !w->is_tip ? MeanOverHalves(w, from, v)
                                       : taxa_[v->num][w->num];
  table_[v->num][w->num] = table_[w->num][v->num] = distance;
}

double SubtreeDistances::MeanOverHalves(const Phylo_Node* v, const Phylo_Node* from,
                                        const Phylo_Node* w) const {
  double sum = 0.0;
  for (const Phylo_Node* const half : v->v) {
    if (half != from) sum += Between(half, w);
  }
  return sum / 2.0;
}

double SubtreeDistances::Within(const Phylo_Node* x, const Phylo_Node* from) const {
  if (x->is_tip) return 0.0;
  // Picks the two slots without `from`: 1 and 2, 0 and 2, or 0 and 1.
  const Phylo_Node* const first = x->v[0] == from ? x->v[1] : x->v[0];
  const Phylo_Node* const last = x->v[2] == from ? x->v[1] : x->v[2];
  return Between(first, last);
}

}  // namespace sorrel

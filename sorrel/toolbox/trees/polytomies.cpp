/*
 * Marks short inner edges and sets their length to 0, then collects the nodes around a polytomy by
 * walking on through marked edges, so the marking must come first.
 */
#include "sorrel/toolbox/trees/polytomies.hpp"

namespace sorrel {

void Detect_Polytomies(Phylo_Edge* edge, double threshold) {
  edge->zero_len = !edge->left->is_tip && !edge->rght->is_tip && edge->len < threshold;
  if (edge->zero_len) edge->len = 0.0;
}

void Get_List_Of_Nodes_In_Polytomy(Phylo_Node* a, Phylo_Node* d, std::vector<Phylo_Node*>& nodes) {
  if (d->is_tip) return;
  for (int slot = 0; slot < 3; ++slot) {
    if (d->v[slot] == a) continue;
    if (d->b[slot]->zero_len) {
      // The node behind a marked edge isn't listed itself; its other neighbours are.
      Get_List_Of_Nodes_In_Polytomy(d, d->v[slot], nodes);
    } else {
      nodes.push_back(d->v[slot]);
    }
  }
}

}  // namespace sorrel

/*
 * Collects the edges of a subtree in the order of a walk, and sorts edges by a distance that has
 * to be filled in beforehand. The lists are appended to, not cleared.
 */
#include "sorrel/toolbox/trees/target_lists.hpp"

#include <utility>

namespace sorrel {

void Get_List_Of_Target_Edges(Phylo_Node* a, Phylo_Node* d, std::vector<Phylo_Edge*>& edges) {
  std::vector<Phylo_Node*> nodes;
  Get_List_Of_Adjacent_Targets(a, d, nodes, edges);
}

void Get_List_Of_Adjacent_Targets(Phylo_Node* a, Phylo_Node* d, std::vector<Phylo_Node*>& nodes,
                                  std::vector<Phylo_Edge*>& edges) {
  for (int slot = 0; slot < 3; ++slot) {
    if (a->v[slot] != d) continue;
    // Both lists grow together, so equal indexes belong together if they had equal sizes at the
    // start.
    nodes.push_back(a);
    edges.push_back(a->b[slot]);
  }
  if (d->is_tip) return;
  for (Phylo_Node* const next : d->v) {
    if (next != a) Get_List_Of_Adjacent_Targets(d, next, nodes, edges);
  }
}

void Sort_List_Of_Adjacent_Targets(std::vector<Phylo_Edge*>& edges) {
  for (std::size_t i = 0; i < edges.size(); ++i) {
    for (std::size_t j = i + 1; j < edges.size(); ++j) {
      // Ties may change their order: distances 2, 2, 1 swap the first with the last, which puts
      // the first 2 behind the second.
      if (edges[j]->topo_dist < edges[i]->topo_dist) std::swap(edges[i], edges[j]);
    }
  }
}

}  // namespace sorrel

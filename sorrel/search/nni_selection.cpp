/*
 * Picks the inner edges whose gains exceed a threshold and are not beaten by those of the adjacent
 * inner edges at either end, so that swaps on neighbouring edges are not taken together, and
 * exchanges the subtrees recorded for one edge.
 */
#include "sorrel/search/nni_selection.hpp"

#include <algorithm>
#include <cmath>

#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {

void Check_NNI_Scores_Around(const Phylo_Node* a, const Phylo_Node* d, double& best) {
  constexpr double kTie = 1e-10;
  for (int slot = 0; slot < 3; ++slot) {
    if (d->v[slot] == a || d->v[slot]->is_tip) continue;
    double& score = d->b[slot]->nni.score;
    // If two neighbours both score -2, the first to be looked at raises the other to -1, which
    // then loses the comparison with it.
    if (std::abs(score - best) < kTie) score = best + 1.0;
    best = std::min(best, score);
  }
}

std::vector<Phylo_Edge*> Select_Edges_To_Swap(Phylo_Tree& tree) {
  std::vector<Phylo_Edge*> selected;
  for (Phylo_Edge& edge : tree.edges) {
    double best = edge.nni.score;
    if (edge.rght->is_tip || best >= -tree.model->optim.min_diff_lk_move) continue;
    Check_NNI_Scores_Around(edge.left, edge.rght, best);
    Check_NNI_Scores_Around(edge.rght, edge.left, best);
    if (best >= edge.nni.score) selected.push_back(&edge);
  }
  return selected;
}

void ExchangeSubtrees(const Phylo_Edge& edge, Phylo_Tree& tree) {
  const Nni_Record& record = edge.nni;
  Phylo_Node* const left = record.swap_node_v2;
  Phylo_Node* const rght = record.swap_node_v3;
  Swap(left->v[tree.dir_table.Slot(left->num, record.swap_node_v1->num)], left, rght,
       rght->v[tree.dir_table.Slot(rght->num, record.swap_node_v4->num)], tree);
}

}  // namespace sorrel

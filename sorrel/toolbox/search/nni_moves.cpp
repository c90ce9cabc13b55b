/*
 * Uses the NNI records left by earlier scoring to move lengths or apply swaps, and also makes
 * random interchanges that need no scores.
 */
#include "sorrel/toolbox/search/nni_moves.hpp"

#include "sorrel/base/random.hpp"
#include "sorrel/search/nni_evaluation.hpp"
#include "sorrel/search/nni_selection.hpp"
#include "sorrel/trees/directions.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {

void Update_Bl(Phylo_Tree& tree, double share) {
  for (Phylo_Edge& edge : tree.edges) {
    // A share of 0 restores the saved length and a share of 1 gives len0.
    edge.len = edge.saved_len + share * (edge.nni.len0 - edge.saved_len);
  }
}

void Make_N_Swap(Phylo_Tree& tree, const std::vector<Phylo_Edge*>& edges, int beg, int end) {
  Fill_Dir_Table(tree);
  tree.n_nni_swaps = 0;
  for (int i = beg; i < end; ++i) {
    ExchangeSubtrees(*edges[i], tree);
    edges[i]->len = edges[i]->nni.best_len;
    ++tree.n_nni_swaps;
  }
}

bool Make_Best_Swap(Phylo_Tree& tree) {
  std::vector<Phylo_Edge*> edges;
  for (Phylo_Edge& edge : tree.edges) {
    if (!edge.rght->is_tip) edges.push_back(&edge);
  }
  Sort_Edges_NNI_Score(edges);
  // Sorting puts the lowest score first, and a negative score is a gain, so the first edge decides
  // for all.
  if (edges.empty() || edges[0]->nni.score >= 0.0) return false;
  Make_N_Swap(tree, edges, 0, 1);
  return true;
}

void Random_NNI(int count, Phylo_Tree& tree) {
  std::vector<Phylo_Edge*> edges;
  for (Phylo_Edge& edge : tree.edges) {
    if (!edge.rght->is_tip) edges.push_back(&edge);
  }
  if (edges.empty()) return;
  for (int move = 0; move < count; ++move) {
    const Phylo_Edge& edge = *edges[RandomIndex(static_cast<int>(edges.size()))];
    // Of the four pairs of subtrees, two lead to each of the two rearrangements, so both are
    // equally likely.
    Swap(edge.left->v[edge.left_dirs[RandomIndex(2)]], edge.left, edge.rght,
         edge.rght->v[edge.rght_dirs[RandomIndex(2)]], tree);
  }
}

}  // namespace sorrel

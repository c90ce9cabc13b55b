/*
 * Fits edge lengths from expected state-pair counts, for one edge or in turn for the three around
 * a node, and returns the resulting log-likelihood.
 */
#include "sorrel/toolbox/search/fast_lengths.hpp"

#include <algorithm>

#include "sorrel/likelihood/pair_likelihood.hpp"
#include "sorrel/likelihood/partial_likelihoods.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/edge_lengths.hpp"
#include "sorrel/toolbox/likelihood/pair_counts.hpp"

namespace sorrel {

double Fast_Br_Len(Phylo_Edge* edge, Phylo_Tree& tree, bool approx) {
  const Optim_Settings& optim = tree.model->optim;
  Opt_Dist_F(edge->len, CountStatePairs(edge, tree), *tree.model);
  edge->len = std::clamp(edge->len, kMinLength, kMaxLength);
  if (approx) return Lk_At_Given_Edge(edge, tree);
  // The bracket is wide: a length of 0.1 is searched from 0.002 to 5.
  return Br_Len_Brent(0.02 * edge->len, edge->len, 50.0 * edge->len, optim.min_diff_lk_local, edge,
                      tree, optim.brent_it_max, false);
}

double Triple_Dist(Phylo_Node* node, Phylo_Tree& tree, bool approx) {
  if (node->is_tip) return kUnsetLnL;
  for (Phylo_Edge* const edge : node->b) {
    Update_P_Lk(tree, edge, node);
    Fast_Br_Len(edge, tree, approx);
  }
  // b[2] was refreshed after the other two lengths were final, but b[1] and b[0] were computed
  // before later edges changed.
  Update_P_Lk(tree, node->b[1], node);
  Update_P_Lk(tree, node->b[0], node);
  return tree.c_lnL;
}

}  // namespace sorrel

/*
 * Finds which branch-rate class suits each edge by trying the rates as factors on its length.
 * Lk_With_MAP_Branch_Rates takes the best class of every edge and evaluates the tree once with all
 * of them together.
 */
#include "sorrel/toolbox/likelihood/branch_rates.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {

std::vector<double> Post_Prob_Rates_At_Given_Edge(Phylo_Edge* b, Phylo_Tree& tree) {
  const Subst_Model& model = *tree.model;
  if (model.n_br_rate_classes == 0) InternalError();
  const double length = b->len;
  std::vector<double> post;
  for (const double rate : model.br_rate_values) {
    b->len = length * rate;
    post.push_back(Lk_At_Given_Edge(b, tree));
  }
  b->len = length;
  const double best = *std::ranges::max_element(post);
  for (std::size_t k = 0; k < post.size(); ++k) {
    // Log-likelihoods are often so low that exp would give 0. Taking off the best one first avoids
    // this, and the common factor cancels when dividing by the sum.
    post[k] = std::exp(post[k] - best) * model.br_rate_probs[k];
  }
  const double sum = std::accumulate(post.begin(), post.end(), 0.0);
  for (double& probability : post) probability /= sum;
  return post;
}

double Lk_With_MAP_Branch_Rates(Phylo_Tree& tree) {
  Lk(tree, kBothSides);
  const std::vector<double> lengths = BranchLengths(tree);
  std::vector<double> scaled = lengths;
  for (Phylo_Edge& edge : tree.edges) {
    const std::vector<double> post = Post_Prob_Rates_At_Given_Edge(&edge, tree);
    const auto best = std::ranges::max_element(post) - post.begin();
    // The new lengths are only collected here, so each edge is judged with the others at their
    // original lengths and with valid sides.
    scaled[edge.num] *= tree.model->br_rate_values[best];
  }
  Restore_Br_Len(scaled, tree);
  Lk(tree);
  // The lengths go back, but c_lnL keeps the value for the scaled ones.
  Restore_Br_Len(lengths, tree);
  return tree.c_lnL;
}

}  // namespace sorrel

/*
 * Wraps general one-dimensional searches around the likelihood at one edge: LossOf turns a trial
 * length into a negative log-likelihood, which the golden-section search and the bracketing
 * evaluate.
 */
#include "sorrel/toolbox/search/length_searches.hpp"

#include <algorithm>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/edge_lengths.hpp"
#include "sorrel/toolbox/search/bounded_bracket.hpp"

namespace sorrel {
namespace {

// The function of the length that the searches minimise.
auto LossOf(Phylo_Edge* edge, Phylo_Tree& tree) {
  // Each call writes the trial into the edge, so a search leaves its last trial there, which need
  // not be the best.
  return [edge, &tree](double length) {
    edge->len = length;
    return -Lk_At_Given_Edge(edge, tree);
  };
}

}  // namespace

double Br_Len_Brent_Default(Phylo_Edge* edge, Phylo_Tree& tree) {
  const double length = edge->len;
  // A length of 0.1 is bracketed by 1 and 0.01.
  return Br_Len_Brent(10.0 * length, length, 0.1 * length, tree.model->optim.min_diff_lk_local,
                      edge, tree, 1000, false);
}

double Br_Len_Golden(double ax, double bx, double cx, double tol, double& xmin, Phylo_Edge* edge,
                     Phylo_Tree& tree) {
  const auto [length, loss] = GoldenSection(ax, bx, cx, tol, kBrentCeiling, LossOf(edge, tree));
  xmin = std::clamp(length, kMinLength, kMaxLength);
  return -loss;
}

Bracket Br_Len_Brak(double ax, double bx, Phylo_Edge* edge, Phylo_Tree& tree) {
  const auto report = [](double fb, double fc) { Sorrel_Printf("fb=%f fc=%f\n", fb, fc); };
  return BracketBetween(kMinLength, kMaxLength, ax, bx, LossOf(edge, tree), report);
}

}  // namespace sorrel

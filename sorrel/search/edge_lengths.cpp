#include "sorrel/search/edge_lengths.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/pair_counts.hpp"
#include "sorrel/likelihood/pair_likelihood.hpp"
#include "sorrel/likelihood/partial_likelihoods.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/numerics/line_search.hpp"

namespace sorrel {

double Br_Len_Brent(double ax, double bx, double cx, double tol, Phylo_Edge* edge, Phylo_Tree& tree,
                    int iter_max, bool quick) {
  edge->len = std::abs(bx);
  const double start = Lk_At_Given_Edge(edge, tree);
  BrentSearch search(ax, edge->len, cx, tol, -start);
  double last = start;
  double lastTrial = edge->len;
  for (int trial = 1; trial < iter_max; ++trial) {
    if (trial > kBrentCeiling) {
      Sorrel_Printf("\n. Too many iterations in BRENT (%d) (%f)", trial, edge->len);
      return -1.0;
    }
    edge->len = std::max(search.NextTrial(), kMinLength);
    Lk_At_Given_Edge(edge, tree);
    search.Add(edge->len, -tree.c_lnL);
    const double change = std::abs(tree.c_lnL - std::exchange(last, tree.c_lnL));
    const bool close = AreCloseLengths(edge->len, std::exchange(lastTrial, edge->len));
    if (quick && tree.c_lnL > start + tol) break;
    if (change < tol && tree.c_lnL > start - tol && close) break;
  }
  if (edge->len == search.Best()) return tree.c_lnL;
  edge->len = search.Best();
  return Lk_At_Given_Edge(edge, tree);
}

double Fast_Br_Len(Phylo_Edge* edge, Phylo_Tree& tree, bool approx) {
  const Optim_Settings& optim = tree.model->optim;
  CountStatePairs(edge, tree);
  Opt_Dist_F(edge->len, tree.triplet_work.pair_counts, *tree.model);
  edge->len = std::clamp(edge->len, kMinLength, kMaxLength);
  if (approx) return Lk_At_Given_Edge(edge, tree);
  return Br_Len_Brent(0.02 * edge->len, edge->len, 50.0 * edge->len, optim.min_diff_lk_local, edge,
                      tree, optim.brent_it_max, optim.quick_mode);
}

double Triple_Dist(Phylo_Node* node, Phylo_Tree& tree, bool approx) {
  if (node->is_tip) return kUnsetLnL;
  for (Phylo_Edge* const edge : node->b) {
    Update_P_Lk(tree, edge, node);
    Fast_Br_Len(edge, tree, approx);
  }
  Update_P_Lk(tree, node->b[1], node);
  Update_P_Lk(tree, node->b[0], node);
  return tree.c_lnL;
}

void Optimize_Br_Len_Serie(Phylo_Node* a, Phylo_Node* d, Phylo_Edge* edge, Phylo_Tree& tree) {
  const Optim_Settings& optim = tree.model->optim;
  const double before = tree.c_lnL;
  const double oldLength = edge->len;
  Br_Len_Brent(kMaxLength, oldLength, kMinLength, optim.min_diff_lk_local, edge, tree,
               optim.brent_it_max, optim.quick_mode);
  if (tree.c_lnL < before - optim.min_diff_lk_local) {
    Sorrel_Printf("\n. %f %f %f %f", kMaxLength, oldLength, kMinLength, edge->len);
    Sorrel_Printf("\n. %f -- %f", before, tree.c_lnL);
    Warn_And_Exit("\n. Err. in Optimize_Br_Len_Serie\n");
  }
  if (d->is_tip) return;
  for (int slot = 0; slot < 3; ++slot) {
    if (d->v[slot] == a) continue;
    Update_P_Lk(tree, d->b[slot], d);
    Optimize_Br_Len_Serie(d, d->v[slot], d->b[slot], tree);
  }
  if (!a->is_tip) Update_P_Lk(tree, edge, d);
}

void Optimiz_Ext_Br(Phylo_Tree& tree) {
  const Optim_Settings& optim = tree.model->optim;
  const double before = tree.c_lnL;
  for (Phylo_Edge& edge : tree.edges) {
    if (!edge.rght->is_tip) continue;
    const double length = edge.len;
    Br_Len_Brent(10.0 * length, length, kMinLength, optim.min_diff_lk_local, &edge, tree,
                 optim.brent_it_max, optim.quick_mode);
    edge.nni.best_len = edge.nni.len0 = edge.len;
    edge.nni.best_conf = 0;
    edge.len = length;
  }
  tree.c_lnL = before;
}

}  // namespace sorrel

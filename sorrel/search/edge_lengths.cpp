/*
 * Finds maximum-likelihood edge lengths one edge at a time, by steps that slope and curvature
 * predict within a bracket that closes around the maximum. The walk over a tree brings each new
 * length into the partial likelihoods of the next edge before that edge is optimised, so the order
 * of the calls matters. The functions share the tree's `c_lnL` and leave it in step with the
 * lengths.
 */
#include "sorrel/search/edge_lengths.hpp"

#include <algorithm>
#include <cmath>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/partial_likelihoods.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"

namespace sorrel {
namespace {

// Where the log-likelihood has its maximum if it goes on as it does at this length: like
// a log(t) - b t, or like a parabola where the length hardly matters yet.
double PredictedOptimum(double length, const EdgeSlope& slope) {
  constexpr double kFactor = 5.0;  // where the curve bends the wrong way
  constexpr double kShort = 0.01;
  const double bend = slope.second * length + slope.first;
  // For a log(t) - b t, `bend` equals -b and the maximum lies at a / b. With length 0.1, first
  // slope 10 and second slope -300, bend is -20 and the result 0.15.
  if (slope.second < 0.0 && bend < 0.0) return slope.second * length * length / bend;
  if (slope.second < 0.0) return length - slope.first / slope.second;
  return slope.first > 0.0 ? std::max(length * kFactor, kShort) : length / kFactor;
}

// A bound of the lengths among which the maximum lies.
struct Bound {
  double length = 0.0;
  bool tried = false;
};

}  // namespace

double Br_Len_Brent(double ax, double bx, double cx, double tol, Phylo_Edge* edge, Phylo_Tree& tree,
                    int iter_max, bool quick) {
  constexpr double kShareOfTolerance = 0.1;  // what may still be gained at the end
  Bound lower{std::max(std::min(ax, cx), kMinLength)};
  Bound upper{std::min(std::max(ax, cx), kMaxLength)};
  edge->len = std::clamp(std::abs(bx), lower.length, upper.length);
  EdgeSlope slope = SlopeAtGivenEdge(edge, tree);
  const double start = slope.lnL;
  double best = edge->len;
  double bestLnL = start;
  for (int trial = 1; trial < iter_max; ++trial) {
    const double length = edge->len;
    (slope.first > 0.0 ? lower : upper) = {length, true};
    const double next = std::clamp(PredictedOptimum(length, slope), lower.length, upper.length);
    // A first-order estimate. On a parabola the true gain is half of it, so the search stops
    // rather late than early.
    const double gain = std::abs(slope.first * (next - length));
    const bool flat = slope.second < 0.0 && gain < kShareOfTolerance * tol;
    if (flat || upper.length - lower.length <= 1e-9 * upper.length + kMinLength) break;
    // Scoring a tried bound again would tell nothing new, so the trial goes to the geometric
    // middle instead: 0.1 between 0.01 and 1.
    const bool known =
        (next == lower.length && lower.tried) || (next == upper.length && upper.tried);
    edge->len = known ? std::sqrt(lower.length * upper.length) : next;
    slope = SlopeAtGivenEdge(edge, tree);
    if (slope.lnL > bestLnL) {
      best = edge->len;
      bestLnL = slope.lnL;
    }
    if (quick && bestLnL > start + tol) break;
  }
  // The last trial need not be the best one. If it isn't, the edge is scored again, so that
  // `c_lnL` fits the length left in place.
  if (edge->len == best) return tree.c_lnL;
  edge->len = best;
  return Lk_At_Given_Edge(edge, tree);
}

double OptimiseLength(Phylo_Edge* edge, Phylo_Tree& tree) {
  const Optim_Settings& optim = tree.model->optim;
  return Br_Len_Brent(kMaxLength, edge->len, kMinLength, optim.min_diff_lk_local, edge, tree,
                      optim.brent_it_max, false);
}

void Optimize_Br_Len_Serie(Phylo_Node* a, Phylo_Node* d, Phylo_Edge* edge, Phylo_Tree& tree) {
  const Optim_Settings& optim = tree.model->optim;
  const double before = tree.c_lnL;
  const double oldLength = edge->len;
  OptimiseLength(edge, tree);
  if (tree.c_lnL < before - optim.min_diff_lk_local) {
    Sorrel_Printf("\n. %f %f %f %f", kMaxLength, oldLength, kMinLength, edge->len);
    Sorrel_Printf("\n. %f -- %f", before, tree.c_lnL);
    Warn_And_Exit("\n. Err. in Optimize_Br_Len_Serie\n");
  }
  if (d->is_tip) return;
  for (int slot = 0; slot < 3; ++slot) {
    if (d->v[slot] == a) continue;
    // Lengths around `d` have changed since this side was computed, so it must be renewed before
    // the next edge is optimised.
    Update_P_Lk(tree, d->b[slot], d);
    Optimize_Br_Len_Serie(d, d->v[slot], d->b[slot], tree);
  }
  // On the way back, the other edges at `a` need this side with the new lengths behind `d`.
  if (!a->is_tip) Update_P_Lk(tree, edge, d);
}

void OptimiseAllLengths(Phylo_Tree& tree, int tip) {
  Phylo_Node* const start = &tree.nodes[tip];
  Lk(tree);
  Post_Order_Lk(start, start->v[0], tree);
  Optimize_Br_Len_Serie(start, start->v[0], start->b[0], tree);
}

void Optimiz_Ext_Br(Phylo_Tree& tree) {
  const double before = tree.c_lnL;
  for (Phylo_Edge& edge : tree.edges) {
    if (!edge.rght->is_tip) continue;
    const double length = edge.len;
    OptimiseLength(&edge, tree);
    edge.nni.best_len = edge.nni.len0 = edge.len;
    edge.nni.best_conf = 0;
    // Put back at once, so that the next edge is optimised on the unchanged tree.
    edge.len = length;
  }
  tree.c_lnL = before;
}

}  // namespace sorrel

/*
 * Searches for one parameter at a time by writing each trial into the model or the clock and
 * recomputing the likelihood. Generic_Brak and RRparam_GTR_Golden hand such a function to shared
 * routines. The two Brent searches drive BrentSearch themselves, because they add stopping rules
 * of their own, and finish with an evaluation at the best value.
 */
#include "sorrel/toolbox/search/parameter_searches.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/toolbox/likelihood/branch_rates.hpp"
#include "sorrel/toolbox/likelihood/clock_likelihood.hpp"
#include "sorrel/toolbox/search/bounded_bracket.hpp"

namespace sorrel {

Bracket Generic_Brak(double& parameter, double ax, double bx, double lower, double upper,
                     Phylo_Tree& tree) {
  return BracketBetween(lower, upper, ax, bx, [&](double value) {
    parameter = value;
    return -Return_Lk(tree);
  });
}

double RRparam_GTR_Golden(double ax, double bx, double cx, double tol, double& xmin,
                          Phylo_Tree& tree, double& parameter, int n_iter_max) {
  const auto [value, loss] = GoldenSection(ax, bx, cx, tol, n_iter_max, [&](double trial) {
    parameter = trial;
    return -Return_Lk(tree);
  });
  xmin = value;
  return loss;
}

double Node_Time_Brent(double ax, double bx, double cx, double tol, Phylo_Node* anc,
                       Phylo_Node* des, Phylo_Tree& tree, int n_iter_max) {
  double& age = tree.clock->node_age[des->num];
  double last = kUnsetLnL;
  double lastAge = bx;
  bool settled = false;
  const auto loss = [&](double trial) {
    // Negative trials are mirrored, and the age stays at least kMinLength.
    age = std::max(std::abs(trial), kMinLength);
    Lk_Triplet(anc, des, tree);
    // std::exchange stores the new value and yields the previous one, so each trial is compared
    // with the one before it. The search settles only when both likelihood and age have stopped
    // moving.
    const double change = std::abs(tree.c_lnL - std::exchange(last, tree.c_lnL));
    settled = change < tol && AreCloseLengths(trial, std::exchange(lastAge, trial));
    return -tree.c_lnL;
  };
  BrentSearch search(ax, bx, cx, tol, loss(bx));
  // The evaluation at bx had no earlier trial to be compared with, so its verdict is dropped.
  settled = false;
  for (int trial = 1; trial < n_iter_max && !settled && !search.Settled(); ++trial) {
    const double u = search.NextTrial();
    search.Add(u, loss(u));
  }
  // The last trial need not be the best, so a final evaluation leaves the age and the likelihood
  // at the best one.
  return -loss(search.Best());
}

double Branch_Rate_Shape_Brent(double ax, double bx, double cx, double tol, Phylo_Tree& tree,
                               int n_iter_max) {
  double& shape = tree.model->br_rate_shape;
  const auto loss = [&](double trial) {
    shape = std::abs(trial);
    return -Lk_With_MAP_Branch_Rates(tree);
  };
  const double start = loss(bx);
  Sorrel_Printf("init_lnL = %f\n", start);
  BrentSearch search(ax, bx, cx, tol, start);
  double old = start;
  for (int trial = 1; trial < std::min(n_iter_max, kBrentCeiling) && !search.Settled(); ++trial) {
    const double u = search.NextTrial();
    const double value = loss(u);
    search.Add(u, value);
    Sorrel_Printf("\n. iter=%d/%d param val=%f fu=%f (best_fu=%f best_x=%f old_fu=%f)", trial,
                  kBrentCeiling, shape, value, search.BestValue(), std::abs(search.Best()), old);
    const bool closeTo = std::abs(value - std::exchange(old, value)) < tol;
    // Two close values in a row end the search only after a real gain. With a start of 1000 and
    // tol 0.01, 995.003 then 995.001 stops it, but 999.998 then 999.996 does not.
    if (closeTo && value < start - tol) break;
  }
  return -loss(search.Best());
}

}  // namespace sorrel

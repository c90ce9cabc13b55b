/*
 * Finds the best value of one model parameter by Brent's method. OptimiseValue brackets the
 * maximum around the current value and lets a setter write each trial into the model before Lk
 * scores it. The search minimises, so the objective is the negative log-likelihood. Afterwards the
 * model holds the best value found and c_lnL belongs to it; a loss beyond the tolerance ends the
 * run.
 */
#include "sorrel/search/single_parameter.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/numerics/line_search.hpp"

namespace sorrel {
namespace {

// `set` puts a value into the model.
template <class Setter>
void OptimiseValue(Phylo_Tree& tree, double start, double lower, double upper, double tol,
                   const Setter& set) {
  const Optim_Settings& optim = tree.model->optim;
  const double before = tree.c_lnL;
  double last = kUnsetLnL;
  double lastTrial = start;
  bool settled = false;
  // F84 raises a ratio that is impossible with the frequencies of a trial.
  const double kappa = tree.model->kappa;
  const auto objective = [&](double value) {
    tree.model->kappa = kappa;
    set(value);
    Lk(tree);
    const double change = std::abs(tree.c_lnL - std::exchange(last, tree.c_lnL));
    const bool close = AreCloseLengths(value, std::exchange(lastTrial, value));
    // Both score and value must stand still: a small change in likelihood alone can come from two
    // distant trials of similar height.
    settled = change < optim.min_diff_lk_local && close;
    return -tree.c_lnL;
  };

  // A value that another method or the user has set may lie outside the usual bounds.
  BrentSearch search(
      BracketWithin(std::min(lower, start), start, std::max(upper, start), objective), tol);
  // Bracketing has called the objective too and may have set the flag.
  settled = false;
  for (int trial = 0; trial < optim.brent_it_max && !settled && !search.Settled(); ++trial) {
    const double u = search.NextTrial();
    search.Add(u, objective(u));
  }
  // The last trial need not be the best one, so the best is put into the model and scored again.
  if (lastTrial != search.Best()) objective(search.Best());
  if (tree.c_lnL < before - optim.min_diff_lk_global) {
    Sorrel_Printf("\n. %.10f < %.10f --> diff=%.10f param value = %f initial value = %f\n",
                  tree.c_lnL, before, tree.c_lnL - before, search.Best(), start);
    Exit("\n. Optimisation failed !\n");
  }
}

}  // namespace

void Optimize_Single_Param_Generic(Phylo_Tree& tree, double& parameter, double lower, double upper,
                                   double tol) {
  OptimiseValue(tree, parameter, lower, upper, tol, [&](double value) { parameter = value; });
}

PinvarSetter::PinvarSetter(Phylo_Tree& tree) : tree_(tree) {
  if (tree.model->optim.opt_bl) return;
  for (const Phylo_Edge& edge : tree.edges) {
    // A length of 0.1 with pinvar 0.2 is stored as 0.08; a trial of 0.5 then gives 0.08 / 0.5 =
    // 0.16.
    lengths_.push_back(edge.len * (1.0 - tree.model->pinvar));
  }
}

void PinvarSetter::operator()(double pinvar) const {
  tree_.model->pinvar = pinvar;
  for (std::size_t i = 0; i < lengths_.size(); ++i) {
    tree_.edges[i].len = lengths_[i] / (1.0 - pinvar);
  }
}

void OptimisePinvar(Phylo_Tree& tree) {
  OptimiseValue(tree, tree.model->pinvar, kMinPinvar, kMaxPinvar,
                tree.model->optim.min_diff_lk_global, PinvarSetter(tree));
}

}  // namespace sorrel

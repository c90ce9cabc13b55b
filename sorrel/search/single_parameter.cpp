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
  const auto objective = [&](double value) {
    set(value);
    Lk(tree);
    const double change = std::abs(tree.c_lnL - std::exchange(last, tree.c_lnL));
    const bool close = AreCloseLengths(value, std::exchange(lastTrial, value));
    settled = change < optim.min_diff_lk_local && close;
    return -tree.c_lnL;
  };

  BrentSearch search(BracketWithin(lower, std::clamp(start, lower, upper), upper, objective), tol);
  settled = false;
  for (int trial = 0; trial < optim.brent_it_max && !settled && !search.Settled(); ++trial) {
    const double u = search.NextTrial();
    search.Add(u, objective(u));
  }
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

void SetPinvar(Phylo_Tree& tree, double pinvar) {
  const double factor = (1.0 - tree.model->pinvar) / (1.0 - pinvar);
  tree.model->pinvar = pinvar;
  if (tree.model->optim.opt_bl) return;
  for (Phylo_Edge& edge : tree.edges) edge.len *= factor;
}

void OptimisePinvar(Phylo_Tree& tree) {
  OptimiseValue(tree, tree.model->pinvar, 1e-4, 0.9999, tree.model->optim.min_diff_lk_global,
                [&](double value) { SetPinvar(tree, value); });
}

}  // namespace sorrel

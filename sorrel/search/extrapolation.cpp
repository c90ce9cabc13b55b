/*
 * Speeds up rounds of optimisation by jumping along the direction of the last round, in logarithms
 * of the lengths and parameters. The constructor gathers pointers to the optimised values and
 * notes where they stand; each GoAhead call then measures the round since, tries the jump and
 * takes it back unless the likelihood rises. The pointers lead into the tree and its model, so
 * neither may be moved or replaced meanwhile.
 */
#include "sorrel/search/extrapolation.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/single_parameter.hpp"

namespace sorrel {

Extrapolation::Extrapolation(Phylo_Tree& tree) : tree_(tree) {
  Subst_Model& model = *tree.model;
  const Optim_Settings& optim = model.optim;
  if (optim.opt_bl) {
    for (Phylo_Edge& edge : tree.edges) values_.push_back(&edge.len);
  }
  if (optim.opt_kappa) values_.push_back(&model.kappa);
  if (optim.opt_lambda) values_.push_back(&model.lambda);
  if (optim.opt_alpha && model.n_rate_classes > 1) values_.push_back(&model.alpha);
  if (optim.opt_pinvar && optim.opt_bl) values_.push_back(&model.pinvar);
  if (optim.opt_rates) {
    for (int i = 0; i < model.n_diff_rates; ++i) values_.push_back(&model.gtr_rates_unscaled[i]);
  }
  if (optim.opt_freqs && model.alphabet == kNucleotides) {
    for (double& weight : model.freqs_unscaled) values_.push_back(&weight);
  }
  last_ = Logarithms();
}

std::vector<double> Extrapolation::Logarithms() const {
  std::vector<double> logarithms;
  for (const double* const value : values_) {
    // The floor keeps the logarithm finite for a value of 0.
    logarithms.push_back(std::log(std::max(*value, kMinLength)));
  }
  return logarithms;
}

void Extrapolation::SetLogarithms(const std::vector<double>& logarithms) {
  for (std::size_t i = 0; i < values_.size(); ++i) {
    *values_[i] = std::exp(logarithms[i]);
  }
  tree_.model->pinvar = std::min(tree_.model->pinvar, kMaxPinvar);
  tree_.model->alpha = std::min(tree_.model->alpha, kMaxShape);
}

void Extrapolation::GoAhead() {
  constexpr double kFarthest = 10.0;
  const std::vector<double> now = Logarithms();
  double square = 0.0;
  for (std::size_t i = 0; i < now.size(); ++i) square += (now[i] - last_[i]) * (now[i] - last_[i]);
  const double step = std::sqrt(square);
  const double before = std::exchange(lastStep_, step);
  // The steps are a geometric series.
  const double ratio = before > 0.0 ? step / before : 0.5;
  // With ratio r, the steps still to come add up to r / (1 - r) times the last. Steps of 0.4 and
  // then 0.2 give a factor of 1, and a ratio of 0.95 would give 19 but is held at 10. The first
  // call has no earlier step and assumes 0.5.
  const double factor = ratio < 1.0 ? std::min(ratio / (1.0 - ratio), kFarthest) : 1.0;
  std::vector<double> ahead = now;
  for (std::size_t i = 0; i < now.size(); ++i) ahead[i] += factor * (now[i] - last_[i]);

  std::vector<double> exact;
  // Kept as they are, since going through logarithm and exponential would change last digits and
  // lift values below the floor.
  for (const double* const value : values_) exact.push_back(*value);
  const double lnL = tree_.c_lnL;
  // Kept apart because scoring can change it even when it isn't among the optimised values.
  const double kappa = tree_.model->kappa;
  SetLogarithms(ahead);
  Lk(tree_);
  if (tree_.c_lnL <= lnL) {
    tree_.model->kappa = kappa;
    for (std::size_t i = 0; i < values_.size(); ++i) *values_[i] = exact[i];
    Lk(tree_);
  }
  // Taken after the jump, so that the next step measures the next round alone.
  last_ = Logarithms();
}

}  // namespace sorrel

#include "sorrel/search/nested_fits.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <functional>
#include <map>
#include <numeric>
#include <span>
#include <utility>
#include <vector>

#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/models/model_family.hpp"
#include "sorrel/search/joint_fit.hpp"
#include "sorrel/search/single_parameter.hpp"
#include "sorrel/trees/progress.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {
namespace {

constexpr double kWorthwhile = 0.1;  // a smaller gain hints at no new peak

struct Fit {
  Subst_Model model;
  std::vector<double> lengths;  // over all sites
  double lnL = kUnsetLnL;
};

// Whether two points most likely lie below the same peak. Rates among sites stretch all lengths.
bool AreClose(const Fit& a, const Fit& b) {
  const double heterogeneity =
      std::abs(std::log(std::min(a.model.alpha, 10.0)) - std::log(std::min(b.model.alpha, 10.0)));
  if (heterogeneity > std::log(4.0) || std::abs(a.model.pinvar - b.model.pinvar) > 0.15) {
    return false;
  }
  const double sumOfA = std::accumulate(a.lengths.begin(), a.lengths.end(), 0.0);
  const double sumOfB = std::accumulate(b.lengths.begin(), b.lengths.end(), 0.0);
  const double mean = 1.0 / static_cast<double>(a.lengths.size());
  return std::ranges::equal(a.lengths, b.lengths, [&](double one, double other) {
    const double x = one / sumOfA;
    const double y = other / sumOfB;
    return std::abs(x - y) < 0.2 * (mean + std::max(x, y));
  });
}

// Whether a rich model starts with equal exchangeabilities. From there they may go to other places
// than through the models that only tell transitions from transversions, so it is worth a whole
// fit. With rates among sites, the fit without them is such a start already.
bool HasManyEqualRates(const Subst_Model& model) {
  if (model.n_diff_rates < 4 || model.n_rate_classes > 1 || model.invar) return false;
  const auto rates = std::span(model.gtr_rates_unscaled).first(model.n_diff_rates);
  return std::ranges::min(rates) == std::ranges::max(rates);
}

class NestedFits {
 public:
  NestedFits(Phylo_Tree& tree, const std::vector<double>& given)
      : tree_(tree), family_(*tree.model, *tree.data), starts_{LengthsOverAllSites()} {
    if (!given.empty()) starts_.push_back(given);
    // The last digits depend on the model, and with them the peak may. A contained model must be
    // fitted as it would be on its own.
    constexpr double kSteps = 1e12;
    for (std::vector<double>& lengths : starts_) {
      for (double& length : lengths) length = std::round(length * kSteps) / kSteps;
    }
  }

  void Run() {
    Subst_Model* const full = tree_.model;
    const Fit& fit = FitOf(family_.Full());
    tree_.model = full;
    family_.TakeOver(fit.model, *full);
    SetLengthsOverAllSites(fit.lengths);
    Lk(tree_);
  }

 private:
  const Fit& FitOf(const ModelShape& shape) {
    if (const auto known = fits_.find(shape); known != fits_.end()) return known->second;
    std::vector<Fit> starts;
    for (const ModelShape& contained : family_.ContainedIn(shape)) {
      const Fit& fit = FitOf(contained);
      Enter({family_.Extend(fit.model, shape), fit.lengths});
      if (shape.alpha && !contained.alpha) TryShapes();
      if (shape.pinvar && !contained.pinvar) TryShares();
      starts.push_back(CurrentFit());
    }
    if (starts.empty()) {
      Enter({family_.Simplest(shape), starts_.front()});
      starts.push_back(CurrentFit());
    }
    const auto best = std::ranges::max_element(starts, {}, &Fit::lnL);
    const double inherited = best->lnL;
    std::swap(*best, starts.front());
    Enter(starts.front());
    FitRates(tree_);
    Climb();
    Fit result = CurrentFit();
    for (std::size_t i = 1; i < starts.size(); ++i) TryFrom(starts[i], result);
    if (result.lnL > inherited + kWorthwhile) TryFrom({result.model, starts_.front()}, result);
    // On few sites there are many peaks, and any of these models may have found a higher one.
    for (const ModelShape& contained : family_.MergedRatesOf(shape)) {
      const Fit& fit = FitOf(contained);
      if (fit.lnL <= result.lnL) continue;
      Enter({family_.Extend(fit.model, shape), fit.lengths});
      Climb();
      result = CurrentFit();
    }
    if (shape.alpha && !shape.pinvar && !model_.optim.opt_bl) TryOtherShapes(shape, result);
    if (shape.alpha && shape.pinvar) TryMoreInvariableSites(result);
    TryTwoRates(shape, result);
    if (model_.optim.opt_bl) {
      for (const std::vector<double>& lengths : starts_) TryLengths(lengths, result);
    }
    return fits_.emplace(shape, std::move(result)).first->second;
  }

  // Beside other parameters it would take long to fit all models with fewer exchangeabilities, but
  // those with two lead to nearly all peaks.
  void TryTwoRates(const ModelShape& shape, Fit& result) {
    std::vector<Fit> starts;
    for (const ModelShape& contained : family_.TwoRatesOf(shape)) {
      const Fit& fit = FitOf(contained);
      starts.push_back({family_.Extend(fit.model, shape), fit.lengths, fit.lnL});
    }
    std::ranges::sort(starts, std::ranges::greater{}, &Fit::lnL);
    if (starts.size() > family_.AffordableFits()) starts.resize(family_.AffordableFits());
    for (const Fit& start : starts) {
      Enter(start);
      Climb();
      if (tree_.c_lnL > result.lnL) result = CurrentFit();
    }
  }

  // Where lengths that stay are far too long, most sites must be slow. The likelihood then has
  // several peaks at low shapes, each with exchangeabilities of its own.
  void TryOtherShapes(const ModelShape& shape, Fit& result) {
    constexpr double kLow = 0.2;
    if (result.model.alpha > kLow) return;
    for (const double alpha : {0.05, 0.1, 0.4}) {
      Enter({family_.Simplest(shape), starts_.front()});
      model_.alpha = alpha;
      FitRates(tree_);
      TryFrom(CurrentFit(), result);
    }
  }

  // Without invariable sites hardly any slope leads to them, since slow ones do nearly as well.
  void TryMoreInvariableSites(Fit& result) {
    if (result.model.pinvar > 0.3) return;
    Fit start = result;
    start.model.pinvar = 0.5;
    start.model.alpha = 1.0;
    Enter(start);
    Climb();
    if (tree_.c_lnL > result.lnL) result = CurrentFit();
  }

  // They may belong to a higher peak than those that the fits have led to. Where those have no
  // invariable sites, the parameters alone would never come to have any.
  void TryLengths(const std::vector<double>& lengths, Fit& result) {
    Fit start{result.model, lengths};
    TryParameters(start, result);
    if (!start.model.optim.opt_pinvar) return;
    start.model.pinvar = 0.2;
    if (start.model.optim.opt_alpha) start.model.alpha = 1.0;
    TryParameters(start, result);
  }

  void TryParameters(const Fit& start, Fit& result) {
    Enter(start);
    model_.optim.opt_bl = false;
    FitTogether(tree_);
    model_.optim.opt_bl = true;
    if (tree_.c_lnL <= result.lnL) return;
    Climb();
    result = CurrentFit();
  }

  // Looks for another peak from there, and keeps the higher one.
  void TryFrom(const Fit& start, Fit& result) {
    Enter(start);
    if (model_.optim.opt_bl && !HasManyEqualRates(model_)) {
      // The exchangeabilities hardly matter for where the lengths go, but take long to follow.
      model_.kappa = result.model.kappa;
      model_.gtr_rates_unscaled = result.model.gtr_rates_unscaled;
      Lk(tree_);
      const Fit own = CurrentFit();
      Enter({result.model, start.lengths});
      if (tree_.c_lnL < own.lnL) Enter(own);
      OptimiseLengths(tree_, 0.1);
      if (AreClose(CurrentFit(), result)) return;
    }
    Climb();
    if (tree_.c_lnL > result.lnL) result = CurrentFit();
  }

  Fit CurrentFit() const { return {*tree_.model, LengthsOverAllSites(), tree_.c_lnL}; }
  void Enter(const Fit& fit) {
    model_ = fit.model;
    tree_.model = &model_;
    SetLengthsOverAllSites(fit.lengths);
    Lk(tree_);
  }

  // Without them, all slopes by a shape or share are 0.
  void TryShapes() {
    double& alpha = tree_.model->alpha;
    TryValues(alpha, std::array{100.0, 10.0, 3.0, 1.0, 0.3}, [&](double value) { alpha = value; });
  }
  void TryShares() {
    const std::vector<double> lengths = LengthsOverAllSites();
    const auto set = [&](double value) {
      tree_.model->pinvar = value;
      SetLengthsOverAllSites(lengths);
    };
    TryValues(tree_.model->pinvar, std::array{1e-4, 1e-3, 0.01, 0.1, 0.3, 0.6}, set);
  }

  template <class Values, class Setter>
  void TryValues(double best, const Values& values, const Setter& set) {
    double lnL = tree_.c_lnL;
    for (const double value : values) {
      set(value);
      Lk(tree_);
      if (tree_.c_lnL <= lnL) continue;
      lnL = tree_.c_lnL;
      best = value;
    }
    set(best);
    Lk(tree_);
  }

  void Climb() {
    ClimbFromHere(tree_, [this] { Report(); });
  }

  // The fits go up and down; only those that are better than all before are news.
  void Report() {
    if (!tree_.model->optim.print || tree_.options->quiet || tree_.c_lnL <= reported_) return;
    reported_ = tree_.c_lnL;
    Print_Lk(tree_, "[Branch lengths     ]");
  }

  std::vector<double> LengthsOverAllSites() const {
    std::vector<double> lengths = BranchLengths(tree_);
    for (double& length : lengths) length *= 1.0 - tree_.model->pinvar;
    return lengths;
  }
  void SetLengthsOverAllSites(const std::vector<double>& lengths) {
    Restore_Br_Len(lengths, tree_);
    Br_Len_Not_Involving_Invar(tree_);
  }

  Phylo_Tree& tree_;
  const ModelFamily family_;
  std::vector<std::vector<double>> starts_;  // where the lengths stood, and what the user gave
  std::map<ModelShape, Fit> fits_;
  double reported_ = kUnsetLnL;
  Subst_Model model_;  // that of the tree while it is fitted
};

}  // namespace

void FitFromContainedModels(Phylo_Tree& tree, const std::vector<double>& given) {
  NestedFits(tree, given).Run();
}

}  // namespace sorrel

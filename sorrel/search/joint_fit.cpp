#include "sorrel/search/joint_fit.hpp"

#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>
#include <vector>

#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/numerics/quasi_newton.hpp"
#include "sorrel/search/single_parameter.hpp"

namespace sorrel {
namespace {

constexpr double kLongestStep = 2.0;

// A coordinate is the logarithm of a value, for the invariable sites that of their odds. There the
// function has about the same shape for small and for large values, and no bound to run into.
struct Coordinate {
  double lower, upper;
  std::function<double()> get;
  std::function<void(double)> set;
};

class JointFit {
 public:
  explicit JointFit(Phylo_Tree& tree) : tree_(tree), model_(*tree.model), kappa_(model_.kappa) {}

  void AddLengths() {
    for (Phylo_Edge& edge : tree_.edges) AddPositive(edge.len, kMinLength, kMaxLength);
    lengthCount_ = coordinates_.size();
  }

  void AddRates() {
    // Only their ratios count: they are moved between the bounds.
    constexpr double kLower = 1e-3;
    constexpr double kUpper = 100.0;
    const auto rates = std::span(model_.gtr_rates_unscaled).first(model_.n_diff_rates);
    const auto [smallest, largest] = std::ranges::minmax(rates);
    const double factor = std::sqrt(kLower * kUpper / (smallest * largest));
    for (double& rate : rates) {
      rate *= factor;
      AddPositive(rate, kLower, kUpper);
    }
  }

  void AddFrequencies() {
    for (std::size_t i = 0; i < model_.freqs.size(); ++i) {
      model_.freqs_unscaled[i] = 100.0 * model_.freqs[i];
      AddPositive(model_.freqs_unscaled[i], 0.1, 1e4);
    }
  }

  void AddPositive(double& value, double lower, double upper) {
    coordinates_.push_back({std::log(std::min(lower, value)), std::log(std::max(upper, value)),
                            [&value] { return std::log(value); },
                            [&value](double x) { value = std::exp(x); }});
  }

  void AddPinvar() {
    const auto odds = [](double share) { return std::log(share / (1.0 - share)); };
    coordinates_.push_back(
        {odds(kMinPinvar), odds(kMaxPinvar),
         [this, odds] { return odds(std::clamp(model_.pinvar, kMinPinvar, kMaxPinvar)); },
         [setPinvar = PinvarSetter(tree_)](double x) { setPinvar(1.0 / (1.0 + std::exp(-x))); }});
  }

  void Run() {
    const bool bothSides = std::exchange(tree_.both_sides, false);
    std::vector<double> point;
    for (const Coordinate& coordinate : coordinates_) point.push_back(coordinate.get());
    BFGS(point, model_.optim.min_diff_lk_local, kLongestStep,
         {[this](std::span<double> x) { return Value(x); },
          [this](std::span<const double> x) { return SlopesAt(x); }});
    tree_.both_sides = bothSides;
    Lk(tree_);
  }

 private:
  double Value(std::span<double> point) {
    model_.kappa = kappa_;  // F84 raises a ratio that is impossible with the frequencies of a trial
    for (std::size_t i = 0; i < point.size(); ++i) {
      point[i] = std::clamp(point[i], coordinates_[i].lower, coordinates_[i].upper);
      coordinates_[i].set(point[i]);
    }
    return -Return_Lk(tree_);
  }

  Slopes SlopesAt(std::span<const double> point) {
    Slopes slopes{std::vector<double>(point.size()), std::vector<double>(point.size())};
    std::vector<double> trial(point.begin(), point.end());
    tree_.both_sides = lengthCount_ > 0;
    const double value = Value(trial);
    tree_.both_sides = false;
    for (std::size_t i = 0; i < lengthCount_; ++i) {
      const double length = tree_.edges[i].len;
      const EdgeSlope slope = SlopeAtGivenEdge(&tree_.edges[i], tree_);
      slopes.first[i] = -length * slope.first;
      slopes.second[i] = -length * (length * slope.second + slope.first);
    }
    for (std::size_t i = lengthCount_; i < point.size(); ++i) {
      constexpr double kStep = 1e-3;
      const auto valueAt = [&](double x) {
        trial[i] = x;
        return Value(trial);
      };
      const double above = valueAt(point[i] + kStep);
      const double below = valueAt(point[i] - kStep);
      trial[i] = point[i];
      slopes.first[i] = (above - below) / (2.0 * kStep);
      slopes.second[i] = (above - 2.0 * value + below) / (kStep * kStep);
    }
    Value(trial);
    return slopes;
  }

  Phylo_Tree& tree_;
  Subst_Model& model_;
  const double kappa_;
  std::vector<Coordinate> coordinates_;  // lengths come first
  std::size_t lengthCount_ = 0;
};

}  // namespace

void FitRates(Phylo_Tree& tree) {
  JointFit fit(tree);
  fit.AddRates();
  fit.Run();
}

void FitTogether(Phylo_Tree& tree) {
  Subst_Model& model = *tree.model;
  const Optim_Settings& optim = model.optim;
  JointFit fit(tree);
  if (optim.opt_bl) fit.AddLengths();
  if (optim.opt_rates) fit.AddRates();
  if (optim.opt_kappa) fit.AddPositive(model.kappa, 0.1, 100.0);
  if (optim.opt_lambda) fit.AddPositive(model.lambda, 0.001, 100.0);
  if (optim.opt_alpha && model.n_rate_classes > 1) fit.AddPositive(model.alpha, 0.01, kMaxShape);
  if (optim.opt_pinvar) fit.AddPinvar();
  if (optim.opt_freqs && model.alphabet == kNucleotides) fit.AddFrequencies();
  fit.Run();
}

}  // namespace sorrel

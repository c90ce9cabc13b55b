/*
 * Fits lengths and model parameters of a fixed topology together with a quasi-Newton search.
 * JointFit turns each value into an unbounded-looking coordinate, a logarithm or log odds, and
 * hands BFGS the negative log-likelihood and its slopes; every evaluation writes the trial point
 * into the tree and model themselves. The functions at the end choose which values take part, and
 * ClimbFromHere alternates single-length rounds with joint fits until the gain runs out.
 */
#include "sorrel/search/joint_fit.hpp"

#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>
#include <vector>

#include "sorrel/likelihood/expected_history.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/numerics/quasi_newton.hpp"
#include "sorrel/search/edge_lengths.hpp"
#include "sorrel/search/single_parameter.hpp"

namespace sorrel {
namespace {

// As coordinates are logarithms, a move by 2 multiplies a value by about 7.4.
constexpr double kLongestStep = 2.0;

// Values of which only the ratios count. The largest stays where it is.
struct Ratios {
  std::size_t first = 0;
  std::size_t count = 0;
  double smallest = 0.0;  // relative to the largest
};

// A coordinate is the logarithm of a value, for the invariable sites that of their odds. There the
// function has about the same shape for small and for large values.
struct Coordinate {
  double lower, upper;
  std::function<double()> get;
  std::function<void(double)> set;
};

// The Add methods come before Run, and AddLengths before the others, since SlopesAt takes the
// first coordinates for the edges in their order. The coordinates refer to values in the tree and
// model, which must outlive this object.
class JointFit {
 public:
  explicit JointFit(Phylo_Tree& tree) : tree_(tree), model_(*tree.model), kappa_(model_.kappa) {}

  void AddLengths() {
    for (Phylo_Edge& edge : tree_.edges) AddPositive(edge.len, kMinLength, kMaxLength);
    lengthCount_ = coordinates_.size();
  }

  void AddRates() {
    AddRatios(std::span(model_.gtr_rates_unscaled).first(model_.n_diff_rates), 1e-5);
  }

  void AddFrequencies() { AddRatios(model_.freqs_unscaled, 1e-3); }

  void AddPositive(double& value, double lower, double upper) {
    // The bounds widen to take in the present value, so the fit doesn't begin with a jump. The
    // value must be above 0 to have a logarithm.
    coordinates_.push_back({std::log(std::min(lower, value)), std::log(std::max(upper, value)),
                            [&value] { return std::log(value); },
                            [&value](double x) { value = std::exp(x); }});
  }

  void AddPinvar() {
    // A share of 0.2 has odds of 0.25 and the coordinate -1.39, which the setter turns back into
    // 0.2. The clamp below keeps a share of 0 from giving an infinite coordinate.
    const auto odds = [](double share) { return std::log(share / (1.0 - share)); };
    coordinates_.push_back(
        {odds(kMinPinvar), odds(kMaxPinvar),
         [this, odds] { return odds(std::clamp(model_.pinvar, kMinPinvar, kMaxPinvar)); },
         [setPinvar = PinvarSetter(tree_)](double x) { setPinvar(1.0 / (1.0 + std::exp(-x))); }});
  }

  void Run() {
    if (coordinates_.empty()) return;
    std::vector<double> point;
    for (const Coordinate& coordinate : coordinates_) point.push_back(coordinate.get());
    BFGS(point, model_.optim.min_diff_lk_local, kLongestStep,
         {[this](std::span<double> x) { return Value(x); },
          [this](std::span<const double> x) { return SlopesAt(x); }});
    Lk(tree_);
  }

 private:
  void AddRatios(std::span<double> values, double smallest) {
    ratios_.push_back({coordinates_.size(), values.size(), smallest});
    // These bounds are so wide because Place sets the real limits, relative to the largest value.
    for (double& value : values) AddPositive(value, 1e-100, 1e100);
  }

  // Writes the adjusted coordinates back into `point`, so that the caller goes on from the point
  // that was really scored.
  void Place(std::span<double> point) {
    constexpr double kLargest = 100.0;
    model_.kappa = kappa_;  // F84 raises a ratio that is impossible with the frequencies of a trial
    for (std::size_t i = 0; i < point.size(); ++i) {
      point[i] = std::clamp(point[i], coordinates_[i].lower, coordinates_[i].upper);
    }
    for (const Ratios& ratios : ratios_) {
      const std::span<double> values = point.subspan(ratios.first, ratios.count);
      // Scales the group so that its largest value is 100. Values 50, 2 and 0.0001 become 100, 4
      // and 0.0002, and with a smallest ratio of 1e-5 the last is raised to 0.001.
      const double shift = std::log(kLargest) - std::ranges::max(values);
      for (double& value : values) {
        value = std::max(value + shift, std::log(kLargest * ratios.smallest));
      }
    }
    for (std::size_t i = 0; i < point.size(); ++i) coordinates_[i].set(point[i]);
  }

  double Value(std::span<double> point) {
    Place(point);
    return -Return_Lk(tree_);
  }

  // The second slopes only count at the first point.
  Slopes SlopesAt(std::span<const double> point) {
    constexpr double kStep = 1e-3;
    Slopes slopes{std::vector<double>(point.size()), std::vector<double>(point.size())};
    std::vector<double> trial(point.begin(), point.end());
    Place(trial);
    // SlopeAtGivenEdge needs valid sides at whichever edge it is given.
    Lk(tree_, kBothSides);
    const double value = -tree_.c_lnL;
    // Later calls get their slopes from small changes against this one history, instead of scoring
    // the whole tree for each coordinate.
    const ExpectedHistory history(tree_);
    const bool first = !std::exchange(started_, true);
    for (std::size_t i = 0; i < lengthCount_; ++i) {
      Phylo_Edge& edge = tree_.edges[i];
      const double length = edge.len;
      if (first) {
        const EdgeSlope slope = SlopeAtGivenEdge(&edge, tree_);
        // Slopes by the logarithm of the length, with the sign turned for a minimum. Length 0.1
        // with slopes 10 and -300 gives -1 and 2.
        slopes.first[i] = -length * slope.first;
        slopes.second[i] = -length * (length * slope.second + slope.first);
        continue;
      }
      const auto valueAt = [&](double factor) {
        edge.len = factor * length;
        return -history.LnLOfEdge(edge);
      };
      // A relative change of the length is a change of its logarithm, so this too is a slope by
      // the coordinate.
      slopes.first[i] = (valueAt(1.0 + kStep) - valueAt(1.0 - kStep)) / (2.0 * kStep);
      edge.len = length;
    }
    for (std::size_t i = lengthCount_; i < point.size(); ++i) {
      const auto valueAt = [&](double x) {
        model_.kappa = kappa_;
        coordinates_[i].set(x);
        return -history.LnL();
      };
      slopes.first[i] = (valueAt(point[i] + kStep) - valueAt(point[i] - kStep)) / (2.0 * kStep);
      // Called for its effect: coordinate i returns to its point before the next one is moved.
      valueAt(point[i]);
    }
    if (first) {
      for (std::size_t i = lengthCount_; i < point.size(); ++i) {
        slopes.second[i] = BendAt(point, value, i, slopes.first[i]);
      }
      // BendAt has left the tree at its last trial, so the point is put in place again.
      std::ranges::copy(point, trial.begin());
      Place(trial);
    }
    return slopes;
  }

  // The second slope of a parabola through the value and slope at a point and one value downhill.
  double BendAt(std::span<const double> point, double value, std::size_t i, double slope) {
    const double step = slope > 0.0 ? -0.1 : 0.1;
    std::vector<double> trial(point.begin(), point.end());
    trial[i] += step;
    // With value 500, slope 4 and step -0.1, a trial value of 499.7 gives 2 * (-0.3 + 0.4) / 0.01
    // = 20.
    return 2.0 * (Value(trial) - value - step * slope) / (step * step);
  }

  Phylo_Tree& tree_;
  Subst_Model& model_;
  const double kappa_;
  std::vector<Coordinate> coordinates_;  // lengths come first
  std::size_t lengthCount_ = 0;
  std::vector<Ratios> ratios_;
  bool started_ = false;
};

}  // namespace

void OptimiseLengths(Phylo_Tree& tree, double tolerance) {
  double before = 0.0;
  do {
    // Compares with the `c_lnL` found on entry, so a stale value there would falsify the first
    // gain.
    before = tree.c_lnL;
    OptimiseAllLengths(tree);
  } while (tree.c_lnL - before > tolerance);
}

void FitRates(Phylo_Tree& tree) {
  // Lengths stay fixed here. If neither kind of rate is optimised, Run returns at once without
  // scoring.
  JointFit fit(tree);
  if (tree.model->optim.opt_rates) fit.AddRates();
  if (tree.model->optim.opt_kappa) fit.AddPositive(tree.model->kappa, 1e-5, 1e5);
  fit.Run();
}

void FitTogether(Phylo_Tree& tree) {
  Subst_Model& model = *tree.model;
  const Optim_Settings& optim = model.optim;
  JointFit fit(tree);
  if (optim.opt_bl) fit.AddLengths();
  if (optim.opt_rates) fit.AddRates();
  if (optim.opt_kappa) fit.AddPositive(model.kappa, 1e-5, 1e5);
  if (optim.opt_lambda) fit.AddPositive(model.lambda, 1e-5, 1e5);
  // With a single rate class there is no variation among sites for the shape to describe.
  if (optim.opt_alpha && model.n_rate_classes > 1) fit.AddPositive(model.alpha, 0.01, kMaxShape);
  if (optim.opt_pinvar) fit.AddPinvar();
  if (optim.opt_freqs && model.alphabet == kNucleotides) fit.AddFrequencies();
  fit.Run();
}

void ClimbFromHere(Phylo_Tree& tree, const std::function<void()>& report) {
  const Optim_Settings& optim = tree.model->optim;
  double before = 0.0;
  do {
    before = tree.c_lnL;
    // A coarse tolerance is enough, as the joint fit that follows moves the lengths again.
    if (optim.opt_bl) OptimiseLengths(tree, 1.0);
    report();
    FitTogether(tree);
  } while (tree.c_lnL - before > optim.min_diff_lk_global);
}

}  // namespace sorrel

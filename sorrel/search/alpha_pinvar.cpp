/*
 * Climbs a likelihood surface in two unknowns by turning it into a search in one. Two rounds of
 * coordinate-wise fitting give two points, and the straight line through them fixes pinvar for any
 * alpha. SearchRidge brackets a peak on that line and ClimbRidge narrows it down, while Ridge
 * refits the edge lengths at every trial and remembers the highest point. The trials overwrite the
 * tree, so its final state has to come from that remembered point.
 */
#include "sorrel/search/alpha_pinvar.hpp"

#include <algorithm>
#include <cmath>
#include <vector>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/edge_lengths.hpp"
#include "sorrel/search/single_parameter.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {
namespace {

constexpr double kGolden = 0.381966;

// All of a tree that the search changes.
struct Point {
  double alpha;
  double pinvar;
  std::vector<double> lengths;
  double lnL;
};

Point CurrentPoint(const Phylo_Tree& tree) {
  return {tree.model->alpha, tree.model->pinvar, BranchLengths(tree), tree.c_lnL};
}

void OptimiseLengths(Phylo_Tree& tree) {
  if (tree.model->optim.opt_bl) {
    OptimiseAllLengths(tree);
  } else {
    Lk(tree);
  }
}

// The line through the points that two passes have reached.
class Ridge {
 public:
  // Equal alphas make the slope infinite or NaN. IsUsable turns both down, so the division needs
  // no check here.
  Ridge(const Point& first, const Point& second, Phylo_Tree& tree)
      : tree_(tree),
        setPinvar_(tree),
        slope_((second.pinvar - first.pinvar) / (second.alpha - first.alpha)),
        intercept_(second.pinvar - slope_ * second.alpha),
        best_(second) {}

  // Not when neither or only one of the two has moved.
  bool IsUsable() const { return slope_ > 0.001 && slope_ < 1000.0; }
  const Point& Best() const { return best_; }

  // Leaves the tree at the tried point, whether or not it is the best; callers read only the
  // height.
  double At(double alpha) {
    const double pinvar = slope_ * alpha + intercept_;
    tree_.model->alpha = alpha;
    // The line can leave the range of a proportion. With slope 0.5 and intercept 0.1, an alpha of
    // 2.0 gives 1.1, which becomes 0.9.
    setPinvar_(pinvar >= 1.0 ? 0.9 : pinvar <= 0.0 ? 0.001 : pinvar);
    OptimiseLengths(tree_);
    if (tree_.c_lnL > best_.lnL) best_ = CurrentPoint(tree_);
    return tree_.c_lnL;
  }

 private:
  Phylo_Tree& tree_;
  PinvarSetter setPinvar_;
  double slope_;
  double intercept_;
  Point best_;
};

// Golden-section search for the highest point of the ridge between two values of alpha.
void ClimbRidge(double x0, double middle, double x3, double value, Ridge& ridge) {
  constexpr int kMaxSteps = 100;
  constexpr double kTolerance = 0.01;
  // The new inner point goes into the wider gap, since the height at the middle is known. For 0.1,
  // 0.5 and 2.0 the gaps are 0.4 and 1.5, so x1 is 0.5 and x2 about 1.073.
  const bool upperHalf = std::abs(x3 - middle) > std::abs(middle - x0);
  double x1 = upperHalf ? middle : middle - kGolden * std::abs(middle - x0);
  double x2 = upperHalf ? middle + kGolden * std::abs(x3 - middle) : middle;
  double value1 = upperHalf ? value : ridge.At(x1);
  double value2 = upperHalf ? ridge.At(x2) : value;
  for (int step = 0; step < kMaxSteps && std::abs(value1 - value2) >= kTolerance; ++step) {
    // The end beyond the lower inner point is dropped and the higher point is reused, so a step
    // costs one evaluation. The old x1 must be copied before it moves.
    if (value1 > value2) {
      x3 = x2;
      x2 = x1;
      value2 = value1;
      x1 -= kGolden * std::abs(x1 - x0);
      value1 = ridge.At(x1);
    } else {
      x0 = x1;
      x1 = x2;
      value1 = value2;
      x2 += kGolden * std::abs(x3 - x2);
      value2 = ridge.At(x2);
    }
  }
}

void SearchRidge(double alpha1, const Point& second, Ridge& ridge) {
  constexpr int kMaxWidenings = 12;
  const double alpha2 = second.alpha;
  const bool falling = alpha1 > alpha2;
  // Goes on in the direction of the passes: from 3 to 1 the ends tried are 0.1, 0.02, 0.004, and
  // from 1 to 3 they are 6, 12, 24.
  double end = falling ? (alpha2 > 0.1 ? 0.1 : alpha2 / 2.0) : (alpha2 < 2.0 ? 2.0 : alpha2 * 2.0);
  for (int widening = 0; ridge.At(end) > second.lnL; ++widening) {
    // Without a bracket there is nothing to narrow, but the ridge has kept the best end.
    if (widening == kMaxWidenings) return;
    end = falling ? end / 5.0 : end * 2.0;
  }
  ClimbRidge(std::min(end, alpha1), alpha2, std::max(end, alpha1), second.lnL, ridge);
}

}  // namespace

void Optimiz_Alpha_And_Pinv(Phylo_Tree& tree) {
  Subst_Model& model = *tree.model;
  const double tolerance = model.optim.min_diff_lk_local;
  const auto pass = [&] {
    OptimiseLengths(tree);
    OptimisePinvar(tree);
    Optimize_Single_Param_Generic(tree, model.alpha, 0.01, 100.0, model.optim.min_diff_lk_global);
    return CurrentPoint(tree);
  };
  const double before = Return_Lk(tree);
  const Point first = pass();
  const Point second = pass();
  if (second.lnL < before - tolerance) InternalError();
  // The passes gained too little to go on, and the tree stays at the second point.
  if (std::abs(second.lnL - before) < tolerance) return;

  Ridge ridge(first, second, tree);
  if (ridge.IsUsable()) SearchRidge(first.alpha, second, ridge);
  model.alpha = ridge.Best().alpha;
  model.pinvar = ridge.Best().pinvar;
  Restore_Br_Len(ridge.Best().lengths, tree);
  Lk(tree);
}

}  // namespace sorrel

/*
 * NextTrial proposes a point from the three best ones and the last two steps, and Add takes its
 * value, narrows the bounds and reorders the points. The two must alternate, because each proposal
 * rests on the state that the last Add left.
 */
#include "common/numerics/brent_search.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

namespace common {

BrentSearch::BrentSearch(double ax, double bx, double cx, double tolerance, double valueAtBx,
                         double smallestStep)
    : tolerance_(tolerance),
      smallestStep_(smallestStep),
      a_(std::min(ax, cx)),
      b_(std::max(ax, cx)),
      x_(bx),
      w_(bx),
      v_(bx),
      fx_(valueAtBx),
      fw_(valueAtBx),
      fv_(valueAtBx) {}

BrentSearch::BrentSearch(const Bracket& bracket, double tolerance, double smallestStep)
    : BrentSearch(bracket.a, bracket.b, bracket.c, tolerance, bracket.fb, smallestStep) {
  Add(bracket.a, bracket.fa);
  Add(bracket.c, bracket.fc);
  // Wide steps allow a parabola at once; the other constructor's zeros make its first trial a
  // golden section.
  step_ = stepBefore_ = b_ - a_;
}

bool BrentSearch::Settled() const {
  // True when the farther bound lies within two tolerances of the best point.
  return std::abs(x_ - (a_ + b_) / 2.0) <= 2.0 * Tolerance() - (b_ - a_) / 2.0;
}

double BrentSearch::NextTrial() {
  constexpr double kGolden = 0.381966;
  const double middle = (a_ + b_) / 2.0;
  const double tolerance = Tolerance();
  bool parabola = false;
  if (std::abs(stepBefore_) > tolerance) {
    const double r = (x_ - w_) * (fx_ - fv_);
    double q = (x_ - v_) * (fx_ - fw_);
    double p = (x_ - v_) * q - (x_ - w_) * r;
    q = 2.0 * (q - r);
    if (q > 0.0) p = -p;
    q = std::abs(q);
    const double last = std::exchange(stepBefore_, step_);
    // The step p / q must be under half the step before last and stay inside the bounds. With q =
    // 0 the first test fails, so nothing is divided by zero.
    parabola = std::abs(p) < std::abs(0.5 * q * last) && p > q * (a_ - x_) && p < q * (b_ - x_);
    if (parabola) {
      step_ = p / q;
      const double u = x_ + step_;
      if (u - a_ < 2.0 * tolerance || b_ - u < 2.0 * tolerance) {
        step_ = middle > x_ ? tolerance : -tolerance;
      }
    }
  }
  if (!parabola) {
    // Goes into the larger part: with bounds 0 and 10 and x_ = 6 the step is -2.29.
    stepBefore_ = x_ >= middle ? a_ - x_ : b_ - x_;
    step_ = kGolden * stepBefore_;
  }
  if (std::abs(step_) >= tolerance) return x_ + step_;
  return x_ + (step_ > 0.0 ? tolerance : -tolerance);
}

void BrentSearch::Add(double u, double fu) {
  if (fu <= fx_) {
    (u >= x_ ? a_ : b_) = x_;
    v_ = std::exchange(w_, std::exchange(x_, u));
    fv_ = std::exchange(fw_, std::exchange(fx_, fu));
    return;
  }
  (u < x_ ? a_ : b_) = u;
  // Points that still coincide, as at the start, are replaced whatever the value.
  if (fu <= fw_ || w_ == x_) {
    v_ = std::exchange(w_, u);
    fv_ = std::exchange(fw_, fu);
  } else if (fu <= fv_ || v_ == x_ || v_ == w_) {
    v_ = u;
    fv_ = fu;
  }
}

}  // namespace common

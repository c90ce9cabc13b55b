/*
 * Looks for a minimum one value at a time: each call of Add takes the value at the current trial
 * and sets the next one. `step_` remembers why the trial was chosen, and so what its value means.
 * The walk keeps its last points in downhill order until the middle one is no higher than its
 * neighbours; from then on Brent's method gets every value.
 */
#include "tarpan/optimise/bounded_search.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

namespace tarpan {
namespace {

constexpr double kGolden = 1.618034;
constexpr double kFarthest = 100.0;
constexpr double kPrecision = 1e-4;

// The lowest point of the parabola through three points.
double LowestPoint(double a, double b, double c, double fa, double fb, double fc) {
  // For x * x at 3, 2 and 1, r is -3 and q is -5, which gives 2 - (-8 / -4) = 0. Points on a
  // straight line would make the divisor 0, hence the least size.
  const double r = (b - a) * (fb - fc);
  const double q = (b - c) * (fb - fa);
  const double size = std::max(std::abs(q - r), 1e-20);
  return b - ((b - c) * q - (b - a) * r) / (2.0 * (q - r > 0.0 ? size : -size));
}

}  // namespace

BoundedSearch::BoundedSearch(double a, double b, double lower, double upper)
    : lower_(lower), upper_(upper), a_(Clamp(a)), b_(Clamp(b)), trial_(a_) {}

double BoundedSearch::Clamp(double value) const { return std::clamp(value, lower_, upper_); }

void BoundedSearch::Try(double value, Step step) {
  trial_ = Clamp(value);
  step_ = step;
}

void BoundedSearch::Shift(double value) {
  a_ = std::exchange(b_, std::exchange(c_, trial_));
  fa_ = std::exchange(fb_, std::exchange(fc_, value));
}

void BoundedSearch::Add(double value) {
  if (brent_) {
    brent_->Add(trial_, value);
    if (!brent_->Settled()) trial_ = Clamp(brent_->NextTrial());
    return;
  }
  switch (step_) {
    case Step::kFirst:
      fa_ = value;
      Try(b_, Step::kSecond);
      return;
    case Step::kSecond:
      fb_ = value;
      // From here on b_ is the higher point and c_ the lower, so the walk goes from b_ past c_.
      // Starting from 0.1 and -0.1 with a minimum at 1.5, it turns round and tries 0.1 + 1.618034
      // * 0.2, about 0.42.
      if (fb_ > fa_) {
        std::swap(a_, b_);
        std::swap(fa_, fb_);
      }
      c_ = b_;
      fc_ = fb_;
      b_ = a_;
      fb_ = fa_;
      Try(c_ + kGolden * (c_ - b_), Step::kAhead);
      return;
    case Step::kAhead:
      Shift(value);
      WalkOn();
      return;
    case Step::kInside:
      // The trial lies between b_ and c_. If it is lower than c_, the minimum is between these
      // two; if it is higher than b_, it is between a_ and the trial. Otherwise the function still
      // falls and the walk goes on.
      if (value < fc_) {
        a_ = std::exchange(b_, trial_);
        fa_ = std::exchange(fb_, value);
        Narrow();
      } else if (value > fb_) {
        c_ = trial_;
        fc_ = value;
        Narrow();
      } else {
        Try(c_ + kGolden * (c_ - b_), Step::kAhead);
      }
      return;
    case Step::kFarAhead:
      const bool lowerStill = value < fc_;
      Shift(value);
      if (lowerStill) {
        Try(c_ + kGolden * (c_ - b_), Step::kAhead);
      } else {
        WalkOn();
      }
  }
}

void BoundedSearch::WalkOn() {
  // At a limit the clamped trial falls on c_ again, so the two values are equal and the walk ends
  // there.
  if (!(fb_ > fc_)) {
    Narrow();
    return;
  }
  const double u = Clamp(LowestPoint(a_, b_, c_, fa_, fb_, fc_));
  const double limit = Clamp(b_ + kFarthest * (c_ - b_));
  // The products have the same sign whether the walk goes up or down. The parabola's lowest point
  // is used between b_ and c_ or ahead up to `limit`, and cut off beyond that. If it lies behind,
  // it is ignored for a golden step.
  if ((b_ - u) * (u - c_) > 0.0) {
    Try(u, Step::kInside);
  } else if ((c_ - u) * (u - limit) > 0.0) {
    Try(u, Step::kFarAhead);
  } else if ((u - limit) * (limit - c_) >= 0.0) {
    Try(limit, Step::kAhead);
  } else {
    Try(c_ + kGolden * (c_ - b_), Step::kAhead);
  }
}

void BoundedSearch::Narrow() {
  brent_.emplace(a_, b_, c_, 0.0, fb_, kPrecision);
  if (!brent_->Settled()) trial_ = Clamp(brent_->NextTrial());
}

}  // namespace tarpan

#pragma once

#include <cmath>

namespace common {

// Where a minimum lies: f(b) is not above f(a) and f(c).
struct Bracket {
  double a, b, c;
  double fa, fb, fc;
};

// Brent's search for a minimum between two bounds: parabolas where they fit, golden sections
// elsewhere. The caller evaluates the function and decides when to stop:
//   BrentSearch search(ax, bx, cx, tolerance, f(bx));
//   while (!search.Settled()) {
//     const double u = search.NextTrial();
//     search.Add(u, f(u));
//   }
// Trials lie at least `tolerance` times their place plus `smallestStep` apart.
class BrentSearch {
 public:
  static constexpr double kSmallestStep = 1e-10;

  BrentSearch(double ax, double bx, double cx, double tolerance, double valueAtBx,
              double smallestStep = kSmallestStep);
  BrentSearch(const Bracket& bracket, double tolerance, double smallestStep = kSmallestStep);

  double NextTrial();
  void Add(double u, double fu);

  double Best() const { return x_; }
  double BestValue() const { return fx_; }
  bool Settled() const;  // the minimum is known as well as the tolerance asks

 private:
  double Tolerance() const { return tolerance_ * std::abs(x_) + smallestStep_; }

  double tolerance_;
  double smallestStep_;
  double a_, b_;      // bounds
  double x_, w_, v_;  // the best point, the second best and the one before it
  double fx_, fw_, fv_;
  double step_ = 0.0;
  double stepBefore_ = 0.0;
};

}  // namespace common

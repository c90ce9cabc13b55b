#pragma once

#include <optional>

#include "common/numerics/brent_search.hpp"

namespace tarpan {

// The search for the minimum of a function between two limits, as an object: the caller evaluates.
//   BoundedSearch search(a, b, lower, upper);
//   while (!search.Settled()) search.Add(f(search.Trial()));
// It walks downhill from a and b, ever faster, until the function rises again or a limit is
// reached, and then narrows the minimum by Brent's method.
class BoundedSearch {
 public:
  BoundedSearch(double a, double b, double lower, double upper);

  bool Settled() const { return brent_ && brent_->Settled(); }
  double Trial() const { return trial_; }
  void Add(double value);

  // Once it has settled.
  double Best() const { return brent_->Best(); }
  double BestValue() const { return brent_->BestValue(); }

 private:
  enum class Step { kFirst, kSecond, kAhead, kInside, kFarAhead };

  double Clamp(double value) const;
  void Try(double value, Step step);
  void Shift(double value);
  void WalkOn();
  void Narrow();

  double lower_, upper_;
  double a_, b_, c_ = 0.0;  // downhill in this order, as far as they are known
  double fa_ = 0.0, fb_ = 0.0, fc_ = 0.0;
  double trial_;
  Step step_ = Step::kFirst;
  std::optional<common::BrentSearch> brent_;
};

}  // namespace tarpan

#include "tarpan/likelihood/branch_search.hpp"

#include <algorithm>
#include <cmath>

namespace tarpan {

void BranchSearch::BeginStep() {
  previous_ = value_;
  smallestChange_ = (1.0 - zmax) * value_ + zmin;
  value_ = std::clamp(value_, min_, zmax);
}

void BranchSearch::Take(double first, double second) {
  // Where the curve is no hill, the top lies towards a shorter branch.
  if (second >= 0.0 && value_ < zmax) {
    value_ = previous_ = 0.37 * value_ + 0.63;
    value_ = std::min(value_, zmax);
    return;
  }
  if (second < 0.0) {
    const double step = -first / second;
    const double highest = 0.25 * previous_ + 0.75;
    value_ = step < 100.0 ? std::min(std::max(value_ * std::exp(step), min_), highest) : highest;
  }
  value_ = std::min(value_, zmax);
  // Numbers that aren't any end the search.
  done_ = --stepsLeft_ <= 0 || !(std::abs(value_ - previous_) > smallestChange_);
  if (!done_) BeginStep();
}

}  // namespace tarpan

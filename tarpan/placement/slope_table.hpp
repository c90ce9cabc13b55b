#pragma once

#include <functional>
#include <vector>

#include "tarpan/kernels/frame.hpp"

namespace tarpan {

// The derivatives at a branch as a function of its length. They are computed at lengths that are 2
// % apart, when they are first needed, and follow a cubic curve in between: off by about one part
// in 10^8.
class SlopeTable {
 public:
  // compute(branch): the derivatives at the logarithm of a branch value.
  using Compute = std::function<BranchDerivatives(double branch)>;

  void Clear() { points_.assign(kPoints, {}); }
  BranchDerivatives Get(double branch, const Compute& compute);

 private:
  static constexpr double kStep = 0.02;                // between the logarithms of the lengths
  static constexpr int kFirst = -750, kPoints = 1000;  // lengths from 3e-7 to 145
  struct Point {
    bool isKnown = false;
    BranchDerivatives slopes;
  };
  const BranchDerivatives& GetPoint(int number, double length, const Compute& compute);

  std::vector<Point> points_;
};

}  // namespace tarpan

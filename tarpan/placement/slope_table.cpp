/*
 * Looks up derivatives by branch length in a table that fills itself on demand. Get finds the two
 * points around the length, GetPoint computes those still unknown, and a cubic joins them. Clear
 * must come before the first Get, and again whenever `compute` stands for another function.
 */
#include "tarpan/placement/slope_table.hpp"

#include <cmath>

namespace tarpan {

const BranchDerivatives& SlopeTable::GetPoint(int number, double length, const Compute& compute) {
  Point& point = points_[number - kFirst];
  if (!point.isKnown) point = {true, compute(-length)};
  return point.slopes;
}

BranchDerivatives SlopeTable::Get(double branch, const Compute& compute) {
  const double length = -branch;
  const int number = static_cast<int>(std::floor(std::log(length) / kStep));
  // Both neighbours must be in the table, so lengths outside it are computed directly.
  if (number < kFirst || number + 1 >= kFirst + kPoints) return compute(branch);
  const double start = std::exp(number * kStep);
  const double width = std::exp((number + 1) * kStep) - start;
  const BranchDerivatives& a = GetPoint(number, start, compute);
  const BranchDerivatives& b = GetPoint(number + 1, start + width, compute);

  // The cubic that has both values and both slopes. The length grows as the logarithm falls.
  const double x = (length - start) / width;
  // The derivatives are by the branch logarithm, which is minus the length, hence the sign. The
  // width converts them to steps of x, which runs from 0 to 1.
  const double slopeA = -a.second * width, slopeB = -b.second * width;
  const double rise = b.first - a.first;
  const double square = 3.0 * rise - 2.0 * slopeA - slopeB, cube = slopeA + slopeB - 2.0 * rise;
  return {.first = a.first + x * (slopeA + x * (square + x * cube)),
          .second = -(slopeA + x * (2.0 * square + x * 3.0 * cube)) / width};
}

}  // namespace tarpan

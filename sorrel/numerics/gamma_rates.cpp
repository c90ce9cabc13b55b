/*
 * Adapts the shared gamma-rate functions: class probabilities are filled in as equal shares, and
 * the -9999 that marks a quantile out of range becomes minus infinity.
 */
#include "sorrel/numerics/gamma_rates.hpp"

#include <algorithm>
#include <limits>

namespace sorrel {

void DiscreteGamma(std::span<double> freqK, std::span<double> rK, double alpha, double beta,
                   bool median) {
  common::DiscreteGamma(rK, alpha, beta, median);
  std::ranges::fill(freqK, 1.0 / static_cast<double>(freqK.size()));
}

double PointNormal(double prob) {
  const double quantile = common::PointNormal(prob);
  return quantile == -9999.0 ? -std::numeric_limits<double>::infinity() : quantile;
}

}  // namespace sorrel

#pragma once

#include <span>

#include "common/numerics/gamma_rates.hpp"

namespace sorrel {

using common::IncompleteGamma;
using common::LnGamma;
using common::PointChi2;

// common::DiscreteGamma, with the probabilities of the classes.
void DiscreteGamma(std::span<double> freqK, std::span<double> rK, double alpha, double beta,
                   bool median);

// The value below which a standard normal variable lies with probability `prob`; minus infinity
// when `prob` is within 1e-20 of 0 or 1.
double PointNormal(double prob);

}  // namespace sorrel

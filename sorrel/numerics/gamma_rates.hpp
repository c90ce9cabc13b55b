#pragma once

#include <span>

namespace sorrel {

// Cuts the gamma distribution of shape `alpha` and rate `beta` into classes of equal probability,
// one for each element of `freqK`, and gives each the mean (or median) rate of its part.
void DiscreteGamma(std::span<double> freqK, std::span<double> rK, double alpha, double beta,
                   bool median);

// The value below which a chi-squared variable with `v` degrees of freedom lies with probability
// `prob`; -1 outside 0.000002 <= prob <= 0.999998 or for v <= 0.
double PointChi2(double prob, double v);

// The share of the gamma function of `alpha` that lies below x; -1 for x < 0 or alpha <= 0.
double IncompleteGamma(double x, double alpha, double ln_gamma_alpha);

double LnGamma(double x);  // x > 0

// The value below which a standard normal variable lies with probability `prob`.
double PointNormal(double prob);

}  // namespace sorrel

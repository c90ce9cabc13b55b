#pragma once

#include <span>

namespace common {

// Cuts the gamma distribution of shape `alpha` and rate `beta` into classes of equal probability,
// one for each element of `rates`, and gives each the mean (or median) rate of its part. The mean
// of the rates is alpha / beta.
void DiscreteGamma(std::span<double> rates, double alpha, double beta, bool median);

// The value below which a chi-squared variable with `v` degrees of freedom lies with probability
// `prob`; -1 outside 0.000002 <= prob <= 0.999998 or for v <= 0.
double PointChi2(double prob, double v);

// The share of the gamma function of `alpha` that lies below x; -1 for x < 0 or alpha <= 0.
double IncompleteGamma(double x, double alpha, double lnGammaAlpha);

double LnGamma(double x);  // x > 0

// The value below which a standard normal variable lies with probability `prob`; -9999 when `prob`
// is within 1e-20 of 0 or 1.
double PointNormal(double prob);

}  // namespace common

/*
 * Log ratios of prior densities at a new value x1 and an old value x0, plus a few log densities.
 * Most ratios are written out directly so that factors without x cancel and are never computed;
 * the rest subtract two log densities or pass to another ratio.
 */
#include "kestrel/toolbox/prior_ratios.hpp"

#include <cmath>

#include "kestrel/numerics/prior_densities.hpp"
#include "kestrel/numerics/special_functions.hpp"

namespace kestrel {
namespace {

KesFlt Square(KesFlt x) { return x * x; }

}  // namespace

// A constant density cancels wherever both values lie in its range, which is not checked here.
KesFlt LnProbRatioUniform(KesFlt /*x1*/, KesFlt /*x0*/, std::span<const KesFlt> /*p*/) {
  return 0.0;
}

KesFlt LnProbRatioExponential(KesFlt x1, KesFlt x0, std::span<const KesFlt> p) {
  // With rate 10, going from 0.1 to 0.3 gives 10 * (0.1 - 0.3) = -2.
  return p[0] * (x0 - x1);
}

KesFlt LnProbRatioNormal(KesFlt x1, KesFlt x0, std::span<const KesFlt> p) {
  // p holds the mean and the standard deviation.
  return 0.5 * (Square((x0 - p[0]) / p[1]) - Square((x1 - p[0]) / p[1]));
}

KesFlt LnProbRatioTruncatedNormal(KesFlt x1, KesFlt x0, std::span<const KesFlt> p) {
  // The new value is tested first, so kLnZero is returned even if both values are outside the
  // range.
  if (x1 <= 0.0) return kLnZero;
  if (x0 <= 0.0) return kInfinity;
  return LnProbRatioNormal(x1, x0, p);
}

KesFlt LnProbRatioLognormal(KesFlt x1, KesFlt x0, std::span<const KesFlt> p) {
  return LnRatioLogNormal(p[0], p[1], x1, x0);
}

KesFlt LnProbRatioGamma(KesFlt x1, KesFlt x0, std::span<const KesFlt> p) {
  // p holds shape and rate. For 2 and 3, going from 1 to 2 gives ln 2 - 3, about -2.31.
  return (p[0] - 1.0) * (std::log(x1) - std::log(x0)) - p[1] * (x1 - x0);
}

KesFlt LnRatioLogNormal(KesFlt mu, KesFlt sigma, KesFlt x1, KesFlt x0) {
  const KesFlt ln1 = std::log(x1);
  const KesFlt ln0 = std::log(x0);
  // The first term stems from the factor 1/x of the lognormal density.
  return (ln0 - ln1) + 0.5 * (Square((ln0 - mu) / sigma) - Square((ln1 - mu) / sigma));
}

KesFlt LnRatioTK02LogNormal(KesFlt mean, KesFlt variance, KesFlt x1, KesFlt x0) {
  return LnProbTK02LogNormal(mean, variance, x1) - LnProbTK02LogNormal(mean, variance, x0);
}

// Shape and rate are equal, so the variance is 1 / alpha.
KesFlt LnProbScaledGamma(KesFlt alpha, KesFlt x) { return LnProbGamma(alpha, alpha, x); }

KesFlt PsiGammaLnProb(KesFlt alpha, KesFlt x) { return LnProbGamma(alpha, PsiExp(alpha), x); }

KesFlt PsiGammaLnRatio(KesFlt alpha, KesFlt x1, KesFlt x0) {
  // The gamma ratio with the same shape and rate as in PsiGammaLnProb; terms in alpha alone
  // cancel.
  return (alpha - 1.0) * (std::log(x1) - std::log(x0)) - PsiExp(alpha) * (x1 - x0);
}

}  // namespace kestrel

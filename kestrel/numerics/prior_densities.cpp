/*
 * Gives logarithms of prior densities. The functions that take a span share one signature, so that
 * callers can hold any of them in a pointer; several pass their numbers on to the versions with
 * named parameters.
 */
#include "kestrel/numerics/prior_densities.hpp"

#include <cmath>

#include "kestrel/base/text.hpp"
#include "kestrel/numerics/special_functions.hpp"

namespace kestrel {
namespace {

constexpr KesFlt kSqrt2Pi = 2.5066282746310002;

KesFlt Square(KesFlt x) { return x * x; }

}  // namespace

// The density doesn't depend on x, so keeping x between p[0] and p[1] is up to the caller.
KesFlt LnPriorProbUniform(KesFlt /*x*/, std::span<const KesFlt> p) {
  return -std::log(p[1] - p[0]);
}

KesFlt LnPriorProbExponential(KesFlt x, std::span<const KesFlt> p) {
  return std::log(p[0]) - p[0] * x;
}

KesFlt LnPriorProbNormal(KesFlt x, std::span<const KesFlt> p) {
  return -0.5 * Square((x - p[0]) / p[1]) - std::log(p[1] * kSqrt2Pi);
}

// Cut off at 0: dividing by the normal's mass above 0 raises the density. Mean 1 and deviation 3
// add -ln(0.6306) = 0.461.
KesFlt LnPriorProbTruncatedNormal(KesFlt x, std::span<const KesFlt> p) {
  return LnPriorProbNormal(x, p) - std::log(CdfNormal(p[0] / p[1]));
}

KesFlt LnPriorProbLognormal(KesFlt x, std::span<const KesFlt> p) {
  return LnProbLogNormal(p[0], p[1], x);
}

KesFlt LnPriorProbGamma(KesFlt x, std::span<const KesFlt> p) { return LnProbGamma(p[0], p[1], x); }

KesFlt LnPriorProbFix(KesFlt x, std::span<const KesFlt> p) {
  return AreDoublesEqual(x, p[0], 1e-5) ? 0.0 : kLnZero;
}

KesFlt LnBetaKernel(KesFlt x, std::span<const KesFlt> p) {
  return LnPower(x, p[0] - 1.0) + LnPower(1.0 - x, p[1] - 1.0);
}

// Without the test, x = 0 with exponent 0 would give 0 times minus infinity, which is NaN.
KesFlt LnPower(KesFlt x, KesFlt exponent) { return exponent == 0.0 ? 0.0 : exponent * std::log(x); }

KesFlt LnProbDirichlet(std::span<const KesFlt> alpha, std::span<const KesFlt> x) {
  KesFlt sumOfAlpha = 0.0;
  KesFlt sum = 0.0;
  for (std::size_t i = 0; i < alpha.size(); ++i) {
    sumOfAlpha += alpha[i];
    sum -= LnGamma(alpha[i]);
    if (alpha[i] != 1.0) sum += (alpha[i] - 1.0) * std::log(x[i]);
  }
  return sum + LnGamma(sumOfAlpha);
}

KesFlt LnProbGamma(KesFlt alpha, KesFlt beta, KesFlt x) {
  return alpha * std::log(beta) - LnGamma(alpha) + (alpha - 1.0) * std::log(x) - beta * x;
}

// The difference is the mass between min and max. Both limits are multiplied by beta because the
// incomplete gamma function has rate 1.
KesFlt LnProbTruncGamma(KesFlt alpha, KesFlt beta, KesFlt x, KesFlt min, KesFlt max) {
  const KesFlt lnGamma = LnGamma(alpha);
  return LnProbGamma(alpha, beta, x) - std::log(IncompleteGamma(max * beta, alpha, lnGamma) -
                                                IncompleteGamma(min * beta, alpha, lnGamma));
}

KesFlt LnProbLogNormal(KesFlt mu, KesFlt sigma, KesFlt x) {
  return -0.5 * Square((std::log(x) - mu) / sigma) - std::log(x * sigma * kSqrt2Pi);
}

KesFlt LnProbTK02LogNormal(KesFlt mean, KesFlt variance, KesFlt x) {
  // For mean 2 and variance 0.7, sigma squared is ln(1.175) = 0.161 and mu is 0.693 - 0.081 =
  // 0.612.
  const KesFlt sigma = std::sqrt(std::log(variance / Square(mean) + 1.0));
  return LnProbLogNormal(std::log(mean) - Square(sigma) / 2.0, sigma, x);
}

}  // namespace kestrel

#include "kestrel/numerics/prior_densities.hpp"

#include <cmath>

#include "kestrel/base/text.hpp"
#include "kestrel/numerics/special_functions.hpp"

namespace kestrel {
namespace {

constexpr KesFlt kSqrt2Pi = 2.5066282746310002;

KesFlt Square(KesFlt x) { return x * x; }

// The parameters, for ln x, of a lognormal distribution of the given mean and variance of x.
struct LogParameters {
  LogParameters(KesFlt mean, KesFlt variance)
      : sigma(std::sqrt(std::log(variance / Square(mean) + 1.0))),
        mu(std::log(mean) - Square(sigma) / 2.0) {}
  KesFlt sigma;
  KesFlt mu;
};

}  // namespace

KesFlt LnProbRatioUniform(KesFlt /*x1*/, KesFlt /*x0*/, std::span<const KesFlt> /*p*/) {
  return 0.0;
}

KesFlt LnProbRatioExponential(KesFlt x1, KesFlt x0, std::span<const KesFlt> p) {
  return p[0] * (x0 - x1);
}

KesFlt LnProbRatioNormal(KesFlt x1, KesFlt x0, std::span<const KesFlt> p) {
  return 0.5 * (Square((x0 - p[0]) / p[1]) - Square((x1 - p[0]) / p[1]));
}

KesFlt LnProbRatioTruncatedNormal(KesFlt x1, KesFlt x0, std::span<const KesFlt> p) {
  if (x1 <= 0.0) return kLnZero;
  if (x0 <= 0.0) return kInfinity;
  return LnProbRatioNormal(x1, x0, p);
}

KesFlt LnProbRatioLognormal(KesFlt x1, KesFlt x0, std::span<const KesFlt> p) {
  return LnRatioLogNormal(p[0], p[1], x1, x0);
}

KesFlt LnProbRatioGamma(KesFlt x1, KesFlt x0, std::span<const KesFlt> p) {
  return (p[0] - 1.0) * (std::log(x1) - std::log(x0)) - p[1] * (x1 - x0);
}

KesFlt LnPriorProbUniform(KesFlt /*x*/, std::span<const KesFlt> p) {
  return -std::log(p[1] - p[0]);
}

KesFlt LnPriorProbExponential(KesFlt x, std::span<const KesFlt> p) {
  return std::log(p[0]) - p[0] * x;
}

KesFlt LnPriorProbNormal(KesFlt x, std::span<const KesFlt> p) {
  return -0.5 * Square((x - p[0]) / p[1]) - std::log(p[1] * kSqrt2Pi);
}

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

KesFlt LnProbScaledGamma(KesFlt alpha, KesFlt x) { return LnProbGamma(alpha, alpha, x); }

KesFlt LnProbTruncGamma(KesFlt alpha, KesFlt beta, KesFlt x, KesFlt min, KesFlt max) {
  const KesFlt lnGamma = LnGamma(alpha);
  return LnProbGamma(alpha, beta, x) - std::log(IncompleteGamma(max * beta, alpha, lnGamma) -
                                                IncompleteGamma(min * beta, alpha, lnGamma));
}

KesFlt LnProbLogNormal(KesFlt mu, KesFlt sigma, KesFlt x) {
  return -0.5 * Square((std::log(x) - mu) / sigma) - std::log(x * sigma * kSqrt2Pi);
}

KesFlt LnRatioLogNormal(KesFlt mu, KesFlt sigma, KesFlt x1, KesFlt x0) {
  const KesFlt ln1 = std::log(x1);
  const KesFlt ln0 = std::log(x0);
  return (ln0 - ln1) + 0.5 * (Square((ln0 - mu) / sigma) - Square((ln1 - mu) / sigma));
}

KesFlt LnProbTK02LogNormal(KesFlt mean, KesFlt variance, KesFlt x) {
  const LogParameters of(mean, variance);
  return LnProbLogNormal(of.mu, of.sigma, x);
}

KesFlt LnRatioTK02LogNormal(KesFlt mean, KesFlt variance, KesFlt x1, KesFlt x0) {
  const LogParameters of(mean, variance);
  return LnRatioLogNormal(of.mu, of.sigma, x1, x0);
}

KesFlt PsiGammaLnProb(KesFlt alpha, KesFlt x) { return LnProbGamma(alpha, PsiExp(alpha), x); }

KesFlt PsiGammaLnRatio(KesFlt alpha, KesFlt x1, KesFlt x0) {
  return (alpha - 1.0) * (std::log(x1) - std::log(x0)) - PsiExp(alpha) * (x1 - x0);
}

}  // namespace kestrel

#pragma once

#include <span>

#include "kestrel/base/types.hpp"

namespace kestrel {

// ln f(x1) - ln f(x0) for a prior of prset with the numbers p, in the order of its syntax.
KesFlt LnProbRatioUniform(KesFlt x1, KesFlt x0, std::span<const KesFlt> p);
KesFlt LnProbRatioExponential(KesFlt x1, KesFlt x0, std::span<const KesFlt> p);
KesFlt LnProbRatioNormal(KesFlt x1, KesFlt x0, std::span<const KesFlt> p);
KesFlt LnProbRatioTruncatedNormal(KesFlt x1, KesFlt x0, std::span<const KesFlt> p);
KesFlt LnProbRatioLognormal(KesFlt x1, KesFlt x0, std::span<const KesFlt> p);
KesFlt LnProbRatioGamma(KesFlt x1, KesFlt x0, std::span<const KesFlt> p);

KesFlt LnRatioLogNormal(KesFlt mu, KesFlt sigma, KesFlt x1, KesFlt x0);
// Lognormal given by the mean and the variance of x itself.
KesFlt LnRatioTK02LogNormal(KesFlt mean, KesFlt variance, KesFlt x1, KesFlt x0);

KesFlt LnProbScaledGamma(KesFlt alpha, KesFlt x);  // mean 1
KesFlt PsiGammaLnProb(KesFlt alpha, KesFlt x);
KesFlt PsiGammaLnRatio(KesFlt alpha, KesFlt x1, KesFlt x0);

}  // namespace kestrel

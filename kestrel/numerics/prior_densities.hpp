#pragma once

#include <span>

#include "kestrel/base/types.hpp"

namespace kestrel {

// ln f(x) for a prior of prset with the numbers p, in the order of its syntax.
KesFlt LnPriorProbUniform(KesFlt x, std::span<const KesFlt> p);
KesFlt LnPriorProbExponential(KesFlt x, std::span<const KesFlt> p);
KesFlt LnPriorProbNormal(KesFlt x, std::span<const KesFlt> p);
KesFlt LnPriorProbTruncatedNormal(KesFlt x, std::span<const KesFlt> p);
KesFlt LnPriorProbLognormal(KesFlt x, std::span<const KesFlt> p);
KesFlt LnPriorProbGamma(KesFlt x, std::span<const KesFlt> p);
KesFlt LnPriorProbFix(KesFlt x, std::span<const KesFlt> p);
KesFlt LnBetaKernel(KesFlt x, std::span<const KesFlt> p);  // without the constant factor

KesFlt LnPower(KesFlt x, KesFlt exponent);  // a factor 1 counts as 1 also at x = 0
KesFlt LnProbDirichlet(std::span<const KesFlt> alpha, std::span<const KesFlt> x);
KesFlt LnProbGamma(KesFlt alpha, KesFlt beta, KesFlt x);
KesFlt LnProbTruncGamma(KesFlt alpha, KesFlt beta, KesFlt x, KesFlt min, KesFlt max);
KesFlt LnProbLogNormal(KesFlt mu, KesFlt sigma, KesFlt x);
// Lognormal given by the mean and the variance of x itself.
KesFlt LnProbTK02LogNormal(KesFlt mean, KesFlt variance, KesFlt x);

}  // namespace kestrel

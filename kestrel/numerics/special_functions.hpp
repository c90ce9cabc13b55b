#pragma once

#include <span>

#include "kestrel/base/types.hpp"

namespace kestrel {

KesFlt LnGamma(KesFlt x);
KesFlt LnFactorial(int n);
KesFlt IncompleteGamma(KesFlt x, KesFlt alpha, KesFlt lnGammaAlpha);  // -1 outside its range
KesFlt CdfNormal(KesFlt x);
KesFlt PointNormal(KesFlt probability);                // quantile; -9999 at the very ends
KesFlt PointChi2(KesFlt probability, KesFlt degrees);  // quantile; -1 on failure
KesFlt QuantileGamma(KesFlt probability, KesFlt alpha, KesFlt beta);

// Standard bivariate normal with correlation r: both above, both below.
KesFlt LBinormal(KesFlt h1, KesFlt h2, KesFlt r);
KesFlt CdfBinormal(KesFlt h1, KesFlt h2, KesFlt r);
KesFlt Tha(KesFlt h1, KesFlt h2, KesFlt a1, KesFlt a2);  // Owen's T(h1 / h2, a1 / a2)

KesFlt IncompleteBetaFunction(KesFlt alpha, KesFlt beta, KesFlt x);
KesFlt BetaCf(KesFlt a, KesFlt b, KesFlt x);
KesFlt BetaQuantile(KesFlt alpha, KesFlt beta, KesFlt probability);
// The medians of equally likely categories.
void BetaBreaks(KesFlt alpha, KesFlt beta, std::span<KesFlt> values);

KesFlt PsiExp(KesFlt x);  // exp(digamma(x)), 0 for x <= 0

}  // namespace kestrel

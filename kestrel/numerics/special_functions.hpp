#pragma once

#include <span>

#include "common/numerics/gamma_rates.hpp"
#include "kestrel/base/types.hpp"

namespace kestrel {

using common::IncompleteGamma;
using common::LnGamma;
using common::PointChi2;
using common::PointNormal;

KesFlt LnFactorial(int n);
KesFlt CdfNormal(KesFlt x);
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

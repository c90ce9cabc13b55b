/*
 * Evaluates normal, bivariate normal, gamma and beta distribution functions and some of their
 * inverses. The bivariate functions add a short Gauss-Legendre sum to values of CdfNormal, so
 * their errors are absolute and matter most for small results. The beta quantiles search on
 * IncompleteBetaFunction, which in turn evaluates the continued fraction in BetaCf. The functions
 * keep no state between calls.
 */
#include "kestrel/numerics/special_functions.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>

#include "kestrel/base/processes.hpp"

namespace kestrel {
namespace {

constexpr KesFlt kPi = 3.14159265358979324;

// Gauss-Legendre nodes on [0, 1]; the weights are divided by 2 pi.
constexpr std::array<KesFlt, 5> kNodes = {0.04691008, 0.23076534, 0.5, 0.76923466, 0.95308992};
// They add up to 0.1591549, which is 1 / (2 pi), so callers needn't divide again.
constexpr std::array<KesFlt, 5> kWeights = {0.018854042, 0.038088059, 0.0452707394, 0.038088059,
                                            0.018854042};

// LBinormal for correlations of 0.7 and more, of either sign. The factor exp(-h1 h2 / 2) of the
// formula stands within the exponentials, since by itself it overflows and underflows.
KesFlt LBinormalOfStrongCorrelation(KesFlt h1, KesFlt h2, KesFlt r) {
  // Negating the second variable turns a negative correlation into a positive one; the last return
  // converts the result back.
  if (r < 0.0) h2 = -h2;
  const KesFlt product = h1 * h2;
  const KesFlt r2 = 1.0 - r * r;
  const KesFlt r3 = std::sqrt(r2);
  KesFlt lh = 0.0;
  // At a correlation of exactly 1 or -1 nothing is left to integrate and r3 would be a zero
  // divisor. The returns below then give the exact limit.
  if (r2 > 0.0) {
    const KesFlt difference = std::abs(h1 - h2);
    const KesFlt h5 = difference * difference / 2.0;
    const KesFlt h6 = difference / r3;
    const KesFlt aa = 0.5 - product / 8.0;
    const KesFlt ab = 3.0 - 2.0 * aa * h5;
    // The closed form integrates an expansion of the integrand around full correlation. The loop
    // below adds only the difference between expansion and integrand, which is smooth enough for
    // five nodes.
    lh = -0.053051647 * (ab + aa * r2) * std::exp(-h5 / r2 - product / 2.0);
    const KesFlt tail = CdfNormal(-h6);
    // Far apart limits of opposite sign can make the exponential infinite while the tail is 0, and
    // their product would be NaN.
    if (tail > 0.0) lh += 0.13298076 * h6 * ab * tail * std::exp(-product / 2.0);
    for (std::size_t i = 0; i < kNodes.size(); ++i) {
      const KesFlt r1 = r3 * kNodes[i];
      const KesFlt rr = r1 * r1;
      const KesFlt root = std::sqrt(1.0 - rr);
      lh += kWeights[i] * (std::exp(-h5 / rr - product / 2.0) * (1.0 + aa * rr) -
                           std::exp(-h5 / rr - product / (1.0 + root)) / root);
    }
  }
  if (r > 0.0) return CdfNormal(-std::max(h1, h2)) + lh * r3;
  return (h1 < h2 ? CdfNormal(h2) - CdfNormal(h1) : 0.0) - lh * r3;
}

// The upper limit of Tha's integral where its integrand has vanished before a.
KesFlt ReduceLimit(KesFlt a, KesFlt hs) {
  constexpr KesFlt kNegligible = 15.0;  // exponent of the integrand
  KesFlt x1 = a;
  KesFlt x2 = a / 2.0;
  do {
    x1 = x2;
    const KesFlt xs = x1 * x1;
    x2 = x1 + (kNegligible + hs * xs - std::log(1.0 + xs)) / (2.0 * x1 * (1.0 / (1.0 + xs) - hs));
  } while (std::abs(x2 - x1) >= 1e-5);
  return x2;
}

// Owen's T(h, a) for positive h and a.
KesFlt OwensT(KesFlt h, KesFlt a) {
  if (h > 15.0 || a < 1e-35) return 0.0;
  if (h < 1e-35) return std::atan(a) / (2.0 * kPi);
  // For small h and large a the integrand is a narrow peak that ten nodes would miss, so a series
  // in h is used. With h = 0.1 and a = 20, x is 2, k + t is 1.26396, and the result is 0.25 +
  // 0.0000344 - 0.0201165 = 0.2299179.
  if (h < 0.3 && a > 7.0) {
    const KesFlt x = a * h;
    const KesFlt t = std::exp(-x * x / 2.0) / x;
    const KesFlt k = (CdfNormal(x) - 0.5) * 2.5066282746251782;
    return std::max(0.0, 0.25 + h * h * h * 0.026525823849407385 * ((1.0 + 2.0 / (x * x)) * t + k) -
                             h * 0.15915494309644432 * (k + t));
  }
  // Ten-point Gauss-Legendre rule on [0, 1], stored as distances from the middle, since nodes and
  // weights are symmetric.
  constexpr std::array<KesFlt, 5> kOffsets = {0.0744372, 0.2166977, 0.3397048, 0.4325317,
                                              0.4869533};
  constexpr std::array<KesFlt, 5> kHalfWeights = {0.1477621, 0.1346334, 0.1095432, 0.0747257,
                                                  0.0333357};
  const KesFlt hs = -h * h / 2.0;
  const KesFlt limit = std::log(1.0 + a * a) - hs * a * a >= 15.0 ? ReduceLimit(a, hs) : a;
  const auto integrand = [&](KesFlt s) {
    const KesFlt r = 1.0 + s * s * limit * limit;
    return std::exp(hs * r) / r;
  };
  KesFlt sum = 0.0;
  for (std::size_t i = 0; i < kOffsets.size(); ++i) {
    sum += kHalfWeights[i] * (integrand(0.5 + kOffsets[i]) + integrand(0.5 - kOffsets[i]));
  }
  return std::max(0.0, limit / (2.0 * kPi) * sum);
}

}  // namespace

// Takes time proportional to n. For 0 and 1 the loop doesn't run and the sum stays 0.
KesFlt LnFactorial(int n) {
  KesFlt sum = 0.0;
  for (int i = 2; i <= n; ++i) sum += std::log(i);
  return sum;
}

KesFlt CdfNormal(KesFlt x) {
  const KesFlt z = std::abs(x);
  if (z > 10.0) return x < 0.0 ? 0.0 : 1.0;
  const KesFlt y = z * z / 2.0;
  KesFlt tail = 0.0;
  // Two approximations of the upper tail meet at 1.28. A negative x returns the tail itself, which
  // keeps its relative precision: 1 minus the value at 9 would lose all digits of 1.13e-19.
  // Callers therefore ask for CdfNormal(-h).
  if (z < 1.28) {
    tail =
        0.5 - z * (0.398942280444 -
                   0.399903438504 * y /
                       (y + 5.75885480458 -
                        29.8213557808 / (y + 2.62433121679 + 48.6959930692 / (y + 5.92885724438))));
  } else {
    tail = 0.398942280385 * std::exp(-y) /
           (z - 3.8052e-8 +
            1.00000615302 /
                (z + 3.98064794e-4 +
                 1.98615381364 /
                     (z - 0.151679116635 +
                      5.29330324926 / (z + 4.8385912808 -
                                       15.1508972451 / (z + 0.742380924027 +
                                                        30.789933034 / (z + 3.99019417011))))));
  }
  return x < 0.0 ? tail : 1.0 - tail;
}

// A gamma variate times 2 * beta is chi-square with 2 * alpha degrees of freedom. For 0.5, 1 and
// 4, the chi-square median 1.386 is divided by 8, giving 0.1733.
KesFlt QuantileGamma(KesFlt probability, KesFlt alpha, KesFlt beta) {
  return PointChi2(probability, 2.0 * alpha) / (2.0 * beta);
}

// Starts from the product for independent variables and integrates the density over the
// correlation from 0 to r. Both limits at 0 and r = 0.5 give 0.25 + 0.0833 = 1/3. Near a
// correlation of 1 the integrand gets too steep, hence the other method.
KesFlt LBinormal(KesFlt h1, KesFlt h2, KesFlt r) {
  if (std::abs(r) >= 0.7) return LBinormalOfStrongCorrelation(h1, h2, r);
  const KesFlt h3 = (h1 * h1 + h2 * h2) / 2.0;
  KesFlt lh = 0.0;
  for (std::size_t i = 0; i < kNodes.size(); ++i) {
    const KesFlt r1 = r * kNodes[i];
    const KesFlt r2 = 1.0 - r1 * r1;
    lh += kWeights[i] * std::exp((r1 * h1 * h2 - h3) / r2) / std::sqrt(r2);
  }
  return CdfNormal(-h1) * CdfNormal(-h2) + r * lh;
}

KesFlt CdfBinormal(KesFlt h1, KesFlt h2, KesFlt r) {
  return LBinormal(h1, h2, r) + CdfNormal(h1) + CdfNormal(h2) - 1.0;
}

// T is even in h and odd in a, so OwensT sees absolute values and the sign is put back afterwards.
// A zero h2 stands for an infinite h, where T is 0, and a zero a2 for an infinite a, where T is
// half the normal tail.
KesFlt Tha(KesFlt h1, KesFlt h2, KesFlt a1, KesFlt a2) {
  constexpr KesFlt kTiny = 1e-35;
  if (std::abs(h2) < kTiny) return 0.0;
  const KesFlt h = std::abs(h1 / h2);
  if (std::abs(a2) < kTiny) return std::copysign(CdfNormal(-h) / 2.0, a1);
  const KesFlt a = a1 / a2;
  return std::copysign(OwensT(h, std::abs(a)), a);
}

KesFlt IncompleteBetaFunction(KesFlt alpha, KesFlt beta, KesFlt x) {
  if (x < 0.0 || x > 1.0) throw FatalError("Error: Problem in IncompleteBetaFunction.\n");
  if (x < kZero) return 0.0;
  if (1.0 - x < kZero) return 1.0;
  const KesFlt factor = std::exp(LnGamma(alpha + beta) - LnGamma(alpha) - LnGamma(beta) +
                                 alpha * std::log(x) + beta * std::log(1.0 - x));
  // The fraction converges quickly only below this bound; above it the mirrored function is used.
  // For shapes 2 and 3 the bound is 3/7, so x = 0.5 goes through 1 - x.
  if (x < (alpha + 1.0) / (alpha + beta + 2.0)) return factor * BetaCf(alpha, beta, x) / alpha;
  return 1.0 - factor * BetaCf(beta, alpha, 1.0 - x) / beta;
}

// Lentz's method: c and d carry the ratios of successive numerators and denominators, and each
// pass applies one even and one odd term. notZero keeps a vanishing ratio from becoming a zero
// divisor.
KesFlt BetaCf(KesFlt a, KesFlt b, KesFlt x) {
  constexpr int kSteps = 1'000'000;  // they grow with the square root of the shapes
  const auto notZero = [](KesFlt value) { return std::abs(value) < kZero ? kZero : value; };
  KesFlt c = 1.0;
  KesFlt d = 1.0 / notZero(1.0 - (a + b) * x / (a + 1.0));
  KesFlt h = d;
  for (int m = 1; m <= kSteps; ++m) {
    const KesFlt m2 = 2.0 * m;
    const KesFlt even = m * (b - m) * x / ((a - 1.0 + m2) * (a + m2));
    d = 1.0 / notZero(1.0 + even * d);
    c = notZero(1.0 + even / c);
    h *= d * c;
    const KesFlt odd = -(a + m) * (a + b + m) * x / ((a + m2) * (a + 1.0 + m2));
    d = 1.0 / notZero(1.0 + odd * d);
    c = notZero(1.0 + odd / c);
    const KesFlt change = d * c;
    h *= change;
    if (!(std::abs(change - 1.0) >= 3e-7)) break;  // a NaN ends it too
  }
  return h;
}

// Walks towards the quantile and halves the step at each change of direction or when it would
// leave (0, 1). After 21 changes the step is at most 0.25 / 2^21, about 1.2e-7. For shapes 1 and 1
// and probability 0.125 the positions are 0.5, 0.25 and 0.125.
KesFlt BetaQuantile(KesFlt alpha, KesFlt beta, KesFlt probability) {
  constexpr int kSteps = 1002;
  constexpr int kSwitches = 20;
  KesFlt position = 0.5;
  KesFlt step = 0.25;
  bool down = IncompleteBetaFunction(alpha, beta, position) > probability;
  int switches = 0;
  for (int i = 0; i < kSteps && switches <= kSwitches; ++i) {
    const KesFlt reached = IncompleteBetaFunction(alpha, beta, position);
    // Ends the search on an exact hit and also on a NaN.
    if (!(reached > probability || reached < probability)) break;
    const bool above = reached > probability;
    while (above ? position - step <= 0.0 : position + step >= 1.0) step /= 2.0;
    if (above != down) {
      ++switches;
      step /= 2.0;
      down = above;
    }
    position += above ? -step : step;
  }
  return position;
}

void BetaBreaks(KesFlt alpha, KesFlt beta, std::span<KesFlt> values) {
  const KesFlt width = 1.0 / static_cast<KesFlt>(values.size());
  for (std::size_t i = 0; i < values.size(); ++i) {
    // Category i of n has its median at probability (i + 0.5) / n, so four categories use 0.125,
    // 0.375, 0.625 and 0.875.
    values[i] = BetaQuantile(alpha, beta, 0.5 * width + static_cast<KesFlt>(i) * width);
  }
}

KesFlt PsiExp(KesFlt x) {
  if (x <= 0.0) return 0.0;
  if (x <= 1e-5) return std::exp(-0.5772156649015329 - 1.0 / x);
  KesFlt psi = 0.0;
  // The series below needs a large x, so digamma(x) = digamma(x + 1) - 1 / x is applied first.
  // From x = 1 this takes eight steps, up to 9.
  for (; x < 8.5; x += 1.0) psi -= 1.0 / x;
  const KesFlt r = 1.0 / x;
  const KesFlt r2 = r * r;
  psi += std::log(x) - 0.5 * r -
         r2 * (0.08333333333333333 - r2 * (0.008333333333333333 - r2 * 0.003968253968));
  return std::exp(psi);
}

}  // namespace kestrel

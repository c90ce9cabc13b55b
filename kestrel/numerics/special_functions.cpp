#include "kestrel/numerics/special_functions.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"

namespace kestrel {
namespace {

constexpr KesFlt kPi = 3.14159265358979324;
constexpr KesFlt kLn2 = 0.6931471805;

// A first approximation of the chi-square quantile; below kChi2Accuracy it is the result.
constexpr KesFlt kChi2Accuracy = 5e-7;
KesFlt StartOfPointChi2(KesFlt p, KesFlt v, KesFlt lnGamma) {
  const KesFlt half = v / 2.0;
  const KesFlt c = half - 1.0;
  if (v < -1.24 * std::log(p)) {
    return std::pow(p * half * std::exp(lnGamma + half * kLn2), 1.0 / half);
  }
  if (v > 0.32) {
    const KesFlt p1 = 0.222222 / v;
    const KesFlt root = PointNormal(p) * std::sqrt(p1) + 1.0 - p1;
    const KesFlt ch = v * root * root * root;
    if (ch <= 2.2 * v + 6.0) return ch;
    return -2.0 * (std::log(1.0 - p) - c * std::log(0.5 * ch) + lnGamma);
  }
  KesFlt ch = 0.4;
  const KesFlt a = std::log(1.0 - p);
  KesFlt q = 0.0;
  do {
    q = ch;
    const KesFlt p1 = 1.0 + ch * (4.67 + ch);
    const KesFlt p2 = ch * (6.73 + ch * (6.66 + ch));
    const KesFlt t = -0.5 + (4.67 + 2.0 * ch) / p1 - (6.73 + ch * (13.32 + 3.0 * ch)) / p2;
    ch -= (1.0 - std::exp(a + lnGamma + 0.5 * ch + c * kLn2) * p2 / p1) / t;
  } while (std::abs(q / ch - 1.0) > 0.01);
  return ch;
}

// One step of the seven-term series around `ch`, where the distribution function misses its target
// by `missing`.
KesFlt StepOfPointChi2(KesFlt ch, KesFlt missing, KesFlt half, KesFlt lnGamma) {
  const KesFlt c = half - 1.0;
  const KesFlt t = missing * std::exp(half * kLn2 + lnGamma + ch / 2.0 - c * std::log(ch));
  const KesFlt b = t / ch;
  const KesFlt a = 0.5 * t - b * c;
  const KesFlt s1 =
      (210.0 + a * (140.0 + a * (105.0 + a * (84.0 + a * (70.0 + 60.0 * a))))) / 420.0;
  const KesFlt s2 = (420.0 + a * (735.0 + a * (966.0 + a * (1141.0 + 1278.0 * a)))) / 2520.0;
  const KesFlt s3 = (210.0 + a * (462.0 + a * (707.0 + 932.0 * a))) / 2520.0;
  const KesFlt s4 =
      (252.0 + a * (672.0 + 1182.0 * a) + c * (294.0 + a * (889.0 + 1740.0 * a))) / 5040.0;
  const KesFlt s5 = (84.0 + 264.0 * a + c * (175.0 + 606.0 * a)) / 2520.0;
  const KesFlt s6 = (120.0 + c * (346.0 + 127.0 * c)) / 5040.0;
  const KesFlt series = s1 - b * (s2 - b * (s3 - b * (s4 - b * (s5 - b * s6))));
  return ch + t * (1.0 + 0.5 * t * s1 - b * c * series);
}

// Gauss-Legendre nodes on [0, 1]; the weights are divided by 2 pi.
constexpr std::array<KesFlt, 5> kNodes = {0.04691008, 0.23076534, 0.5, 0.76923466, 0.95308992};
constexpr std::array<KesFlt, 5> kWeights = {0.018854042, 0.038088059, 0.0452707394, 0.038088059,
                                            0.018854042};

// LBinormal for correlations of 0.7 and more, of either sign. The factor exp(-h1 h2 / 2) of the
// formula stands within the exponentials, since by itself it overflows and underflows.
KesFlt LBinormalOfStrongCorrelation(KesFlt h1, KesFlt h2, KesFlt r) {
  if (r < 0.0) h2 = -h2;
  const KesFlt product = h1 * h2;
  const KesFlt r2 = 1.0 - r * r;
  const KesFlt r3 = std::sqrt(r2);
  KesFlt lh = 0.0;
  if (r2 > 0.0) {
    const KesFlt difference = std::abs(h1 - h2);
    const KesFlt h5 = difference * difference / 2.0;
    const KesFlt h6 = difference / r3;
    const KesFlt aa = 0.5 - product / 8.0;
    const KesFlt ab = 3.0 - 2.0 * aa * h5;
    lh = -0.053051647 * (ab + aa * r2) * std::exp(-h5 / r2 - product / 2.0);
    const KesFlt tail = CdfNormal(-h6);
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
  if (h < 0.3 && a > 7.0) {
    const KesFlt x = a * h;
    const KesFlt t = std::exp(-x * x / 2.0) / x;
    const KesFlt k = (CdfNormal(x) - 0.5) * 2.5066282746251782;
    return std::max(0.0, 0.25 + h * h * h * 0.026525823849407385 * ((1.0 + 2.0 / (x * x)) * t + k) -
                             h * 0.15915494309644432 * (k + t));
  }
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

KesFlt LnGamma(KesFlt x) {
  KesFlt f = 1.0;
  for (; x < 7.0; x += 1.0) f *= x;
  const KesFlt z = 1.0 / (x * x);
  return -std::log(f) + (x - 0.5) * std::log(x) - x + 0.918938533204673 +
         (((-0.000595238095238 * z + 0.000793650793651) * z - 0.002777777777778) * z +
          0.083333333333333) /
             x;
}

KesFlt LnFactorial(int n) {
  KesFlt sum = 0.0;
  for (int i = 2; i <= n; ++i) sum += std::log(i);
  return sum;
}

KesFlt IncompleteGamma(KesFlt x, KesFlt alpha, KesFlt lnGammaAlpha) {
  constexpr KesFlt kAccuracy = 1e-8;
  constexpr KesFlt kOverflow = 1e30;
  if (std::abs(x) < kZero) return 0.0;
  if (x < 0.0 || alpha <= 0.0) return -1.0;
  const KesFlt factor = std::exp(alpha * std::log(x) - x - lnGammaAlpha);

  if (x <= 1.0 || x < alpha) {
    KesFlt gin = 1.0;
    KesFlt term = 1.0;
    KesFlt rn = alpha;
    do {
      rn += 1.0;
      term *= x / rn;
      gin += term;
    } while (term > kAccuracy);
    return factor * gin / alpha;
  }

  KesFlt a = 1.0 - alpha;
  KesFlt b = a + x + 1.0;
  std::array<KesFlt, 6> pn = {1.0, x, x + 1.0, x * b, 0.0, 0.0};
  KesFlt gin = pn[2] / pn[3];
  for (KesFlt term = 1.0;; term += 1.0) {
    a += 1.0;
    b += 2.0;
    const KesFlt an = a * term;
    pn[4] = b * pn[2] - an * pn[0];
    pn[5] = b * pn[3] - an * pn[1];
    if (!(std::abs(pn[5]) < kZero)) {
      const KesFlt rn = pn[4] / pn[5];
      const KesFlt difference = std::abs(gin - rn);
      // Written so that a NaN ends the loop too.
      if (!(difference > kAccuracy || difference > kAccuracy * rn)) return 1.0 - factor * gin;
      gin = rn;
    }
    std::copy_n(pn.begin() + 2, 4, pn.begin());
    if (std::abs(pn[4]) >= kOverflow) {
      for (int i = 0; i < 4; ++i) pn[i] /= kOverflow;
    }
  }
}

KesFlt CdfNormal(KesFlt x) {
  const KesFlt z = std::abs(x);
  if (z > 10.0) return x < 0.0 ? 0.0 : 1.0;
  const KesFlt y = z * z / 2.0;
  KesFlt tail = 0.0;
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

KesFlt PointNormal(KesFlt probability) {
  const KesFlt tail = probability < 0.5 ? probability : 1.0 - probability;
  if (tail < 1e-20) return -9999.0;
  const KesFlt y = std::sqrt(-2.0 * std::log(tail));
  const KesFlt z =
      y +
      ((((y * -4.53642210148e-5 - 0.0204231210245) * y - 0.342242088547) * y - 1.0) * y -
       0.322232431088) /
          ((((y * 0.0038560700634 + 0.10353775285) * y + 0.531103462366) * y + 0.588581570495) * y +
           0.099348462606);
  return probability < 0.5 ? -z : z;
}

KesFlt PointChi2(KesFlt probability, KesFlt degrees) {
  if (probability < 2e-6 || probability > 0.999998 || degrees <= 0.0) return -1.0;
  const KesFlt half = degrees / 2.0;
  const KesFlt lnGamma = LnGamma(half);
  KesFlt ch = StartOfPointChi2(probability, degrees, lnGamma);
  if (ch < kChi2Accuracy) return ch;
  // Three steps mostly do. Where ch depends on digits that IncompleteGamma doesn't have, it would
  // go on to and fro.
  constexpr int kSteps = 50;
  KesFlt q = 0.0;
  for (int i = 0; i < kSteps && !(std::abs(q / ch - 1.0) <= kChi2Accuracy); ++i) {
    q = ch;
    const KesFlt reached = IncompleteGamma(ch / 2.0, half, lnGamma);
    if (reached < 0.0) {
      PrintMessage("Error: Problem in PointChi2");
      return -1.0;
    }
    ch = StepOfPointChi2(ch, probability - reached, half, lnGamma);
  }
  return ch;
}

KesFlt QuantileGamma(KesFlt probability, KesFlt alpha, KesFlt beta) {
  return PointChi2(probability, 2.0 * alpha) / (2.0 * beta);
}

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
  if (x < (alpha + 1.0) / (alpha + beta + 2.0)) return factor * BetaCf(alpha, beta, x) / alpha;
  return 1.0 - factor * BetaCf(beta, alpha, 1.0 - x) / beta;
}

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

KesFlt BetaQuantile(KesFlt alpha, KesFlt beta, KesFlt probability) {
  constexpr int kSteps = 1002;
  constexpr int kSwitches = 20;
  KesFlt position = 0.5;
  KesFlt step = 0.25;
  bool down = IncompleteBetaFunction(alpha, beta, position) > probability;
  int switches = 0;
  for (int i = 0; i < kSteps && switches <= kSwitches; ++i) {
    const KesFlt reached = IncompleteBetaFunction(alpha, beta, position);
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
    values[i] = BetaQuantile(alpha, beta, 0.5 * width + static_cast<KesFlt>(i) * width);
  }
}

KesFlt PsiExp(KesFlt x) {
  if (x <= 0.0) return 0.0;
  if (x <= 1e-5) return std::exp(-0.5772156649015329 - 1.0 / x);
  KesFlt psi = 0.0;
  for (; x < 8.5; x += 1.0) psi -= 1.0 / x;
  const KesFlt r = 1.0 / x;
  const KesFlt r2 = r * r;
  psi += std::log(x) - 0.5 * r -
         r2 * (0.08333333333333333 - r2 * (0.008333333333333333 - r2 * 0.003968253968));
  return std::exp(psi);
}

}  // namespace kestrel

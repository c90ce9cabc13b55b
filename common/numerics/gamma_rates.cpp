/*
 * Finds the rates of equally likely gamma classes, together with the special functions this takes.
 * DiscreteGamma hands over to medians or means, and both get their points from Quantile, which
 * rescales PointChi2. PointChi2 makes a rough guess and improves it until IncompleteGamma returns
 * the wanted probability. The logarithm of the gamma function is worked out once for a shape and
 * passed along, so it must belong to the same shape as the other arguments.
 */
#include "common/numerics/gamma_rates.hpp"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <numeric>

namespace common {
namespace {

constexpr double kLn2 = 0.6931471805;
constexpr double kChi2Accuracy = 5e-7;
constexpr int kMaxSteps =
    1'000'000;  // of the iterations below; they grow with the square root of alpha

// A first guess at the chi-squared quantile. `g` is ln Gamma(v/2).
double ApproximateChi2(double prob, double v, double g) {
  const double half = v / 2.0;
  const double c = half - 1.0;
  // Near 0 the distribution function is about (ch/2)^half / (half * Gamma(half)); this is solved
  // for ch.
  if (v < -1.24 * std::log(prob)) {
    return std::pow(prob * half * std::exp(g + half * kLn2), 1.0 / half);
  }
  if (v <= 0.32) {
    const double a = std::log(1.0 - prob);
    double ch = 0.4;
    for (int step = 0; step < kMaxSteps; ++step) {
      const double before = ch;
      const double p1 = 1.0 + ch * (4.67 + ch);
      const double p2 = ch * (6.73 + ch * (6.66 + ch));
      const double t = -0.5 + (4.67 + 2.0 * ch) / p1 - (6.73 + ch * (13.32 + 3.0 * ch)) / p2;
      ch -= (1.0 - std::exp(a + g + 0.5 * ch + c * kLn2) * p2 / p1) / t;
      // One per cent is enough, as PointChi2 refines the guess.
      if (std::abs(before / ch - 1.0) <= 0.01) break;
    }
    return ch;
  }
  const double p1 = 0.222222 / v;
  // The cube root of ch / v is nearly normal, with mean 1 - p1 and variance p1.
  const double ch = v * std::pow(PointNormal(prob) * std::sqrt(p1) + 1.0 - p1, 3.0);
  if (ch <= 2.2 * v + 6.0) return ch;
  // Far up the tail, the probability above ch is taken as (ch/2)^c * exp(-ch/2) / Gamma(half) and
  // solved for ch, with the guess inside the logarithm.
  return -2.0 * (std::log(1.0 - prob) - c * std::log(0.5 * ch) + g);
}

// One step of the seven-term series around `ch`, where the distribution function misses its target
// by `missing`.
double ImproveChi2(double ch, double missing, double half, double lnGamma) {
  const double c = half - 1.0;
  // The missing probability divided by the density at ch, which is Newton's step; the series
  // corrects it for the curve.
  const double t = missing * std::exp(half * kLn2 + lnGamma + ch / 2.0 - c * std::log(ch));
  const double b = t / ch;
  const double a = 0.5 * t - b * c;
  const double s1 =
      (210.0 + a * (140.0 + a * (105.0 + a * (84.0 + a * (70.0 + 60.0 * a))))) / 420.0;
  const double s2 = (420.0 + a * (735.0 + a * (966.0 + a * (1141.0 + 1278.0 * a)))) / 2520.0;
  const double s3 = (210.0 + a * (462.0 + a * (707.0 + 932.0 * a))) / 2520.0;
  const double s4 =
      (252.0 + a * (672.0 + 1182.0 * a) + c * (294.0 + a * (889.0 + 1740.0 * a))) / 5040.0;
  const double s5 = (84.0 + 264.0 * a + c * (175.0 + 606.0 * a)) / 2520.0;
  const double s6 = (120.0 + c * (346.0 + 127.0 * c)) / 5040.0;
  const double series = s1 - b * (s2 - b * (s3 - b * (s4 - b * (s5 - b * s6))));
  return ch + t * (1.0 + 0.5 * t * s1 - b * c * series);
}

double GammaSeries(double x, double alpha) {
  double sum = 1.0;
  double term = 1.0;
  for (int step = 1; step < kMaxSteps && term > 1e-8; ++step) {
    // Callers pass x <= 1 or x < alpha, so the terms shrink from the first on and a small one ends
    // the sum. For x = alpha = 1 they are 1, 1/2, 1/6 and so on, near 1.718.
    term *= x / (alpha + step);
    sum += term;
  }
  return sum / alpha;
}

double GammaContinuedFraction(double x, double alpha) {
  double a = 1.0 - alpha;
  double b = a + x + 1.0;
  double term = 0.0;
  // The last three convergents' numerators and denominators.
  double p0 = 1.0, q0 = x, p1 = x + 1.0, q1 = x * b;
  double convergent = p1 / q1;
  for (int step = 0; step < kMaxSteps; ++step) {
    a += 1.0;
    b += 2.0;
    term += 1.0;
    const double an = a * term;
    const double p2 = b * p1 - an * p0;
    const double q2 = b * q1 - an * q0;
    if (q2 != 0.0) {
      const double next = p2 / q2;
      const double change = std::abs(convergent - next);
      // The change must be small both absolutely and relative to the value, which may itself be
      // tiny.
      if (change <= 1e-8 && change <= 1e-8 * next) break;
      convergent = next;
    }
    p0 = p1;
    q0 = q1;
    p1 = p2;
    q1 = q2;
    // Dividing all four by the same number keeps their ratios and prevents overflow.
    if (std::abs(p2) >= 1e30) {
      p0 /= 1e30;
      q0 /= 1e30;
      p1 /= 1e30;
      q1 /= 1e30;
    }
  }
  return convergent;
}

double Quantile(double prob, double alpha, double beta) {
  // 2 * beta times a gamma variable is chi-squared with 2 * alpha degrees of freedom.
  return PointChi2(prob, 2.0 * alpha) / (2.0 * beta);
}

void MedianRates(std::span<double> rates, double alpha, double beta) {
  const auto count = static_cast<double>(rates.size());
  for (std::size_t i = 0; i < rates.size(); ++i) {
    // The middle of each class in probability: 1/8, 3/8, 5/8 and 7/8 for four classes.
    rates[i] = Quantile((2.0 * static_cast<double>(i) + 1.0) / (2.0 * count), alpha, beta);
  }
  const double sum = std::accumulate(rates.begin(), rates.end(), 0.0);
  if (sum < 1e-290) {  // a small alpha leaves nothing below the last class
    std::ranges::fill(rates, 0.0);
    rates.back() = count * alpha / beta;
    return;
  }
  // Medians don't average to the distribution's mean, so they are scaled to alpha / beta.
  for (double& rate : rates) rate *= count * alpha / beta / sum;
}

// A class's mean follows from the share that a gamma distribution of shape alpha + 1 has in it.
void MeanRates(std::span<double> rates, double alpha, double beta) {
  const auto count = static_cast<double>(rates.size());
  const double lnGamma = LnGamma(alpha + 1.0);
  double below = 0.0;
  for (std::size_t i = 0; i < rates.size(); ++i) {
    double reached = 1.0;
    if (i + 1 < rates.size()) {
      const double cut = Quantile((static_cast<double>(i) + 1.0) / count, alpha, beta);
      reached = IncompleteGamma(cut * beta, alpha + 1.0, lnGamma);
    }
    // With alpha = beta = 1 and two classes the cut is 0.693, below which shape 2 has a share of
    // 0.153; the rates are 0.307 and 1.693.
    rates[i] = (reached - below) * count * alpha / beta;
    below = reached;
  }
}

}  // namespace

double LnGamma(double x) {
  double shift = 0.0;
  if (x < 7.0) {
    double product = 1.0;
    // Gamma(x + 1) = x * Gamma(x) lifts x to where the series below is accurate: for 5 the product
    // is 5 * 6 = 30, and 720 / 30 = 24.
    for (; x < 7.0; x += 1.0) product *= x;
    shift = -std::log(product);
  }
  const double z = 1.0 / (x * x);
  return shift + (x - 0.5) * std::log(x) - x + 0.918938533204673 +
         (((-0.000595238095238 * z + 0.000793650793651) * z - 0.002777777777778) * z +
          0.083333333333333) /
             x;
}

double PointNormal(double prob) {
  // The formula serves the lower half; the upper one mirrors it.
  const double p = prob < 0.5 ? prob : 1.0 - prob;
  if (p < 1e-20) return -9999.0;
  const double y = std::sqrt(std::log(1.0 / (p * p)));
  const double numerator =
      (((y * -0.0000453642210148 - 0.0204231210245) * y - 0.342242088547) * y - 1.0) * y -
      0.322232431088;
  const double denominator =
      (((y * 0.0038560700634 + 0.10353775285) * y + 0.531103462366) * y + 0.588581570495) * y +
      0.099348462606;
  const double z = y + numerator / denominator;
  return prob < 0.5 ? -z : z;
}

double IncompleteGamma(double x, double alpha, double lnGammaAlpha) {
  if (x == 0.0) return 0.0;
  if (x < 0.0 || alpha <= 0.0) return -1.0;
  const double factor = std::exp(alpha * std::log(x) - x - lnGammaAlpha);
  // The series gives the share below x, the continued fraction the share above it.
  if (x <= 1.0 || x < alpha) return factor * GammaSeries(x, alpha);
  return 1.0 - factor * GammaContinuedFraction(x, alpha);
}

double PointChi2(double prob, double v) {
  if (prob < 0.000002 || prob > 0.999998 || v <= 0.0) return -1.0;
  const double half = v / 2.0;
  const double lnGamma = LnGamma(half);
  double ch = ApproximateChi2(prob, v, lnGamma);
  if (ch < kChi2Accuracy) return ch;
  // Three steps mostly do. Where ch depends on digits that IncompleteGamma doesn't have, it would
  // go on to and fro.
  constexpr int kSteps = 50;
  for (int step = 0; step < kSteps; ++step) {
    const double before = ch;
    const double missing = prob - IncompleteGamma(before / 2.0, half, lnGamma);
    // The floor of a tenth keeps ch positive, as the next step takes its logarithm.
    ch = std::max(ImproveChi2(before, missing, half, lnGamma), before / 10.0);
    if (std::abs(before / ch - 1.0) <= kChi2Accuracy) break;
  }
  return ch;
}

void DiscreteGamma(std::span<double> rates, double alpha, double beta, bool median) {
  // Larger shapes spread the rates by less than the digits of IncompleteGamma.
  constexpr double kEqualRates = 1e9;
  // A single class has the whole mean as its rate, even when medians are asked for.
  if (rates.size() == 1 || alpha > kEqualRates) {
    std::ranges::fill(rates, alpha / beta);
  } else if (median) {
    MedianRates(rates, alpha, beta);
  } else {
    MeanRates(rates, alpha, beta);
  }
}

}  // namespace common

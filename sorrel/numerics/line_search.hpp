#pragma once

#include <algorithm>
#include <cmath>
#include <utility>

#include "common/numerics/brent_search.hpp"

namespace sorrel {

inline constexpr int kBrentCeiling = 10000;

using common::Bracket;
using common::BrentSearch;

// Whether two trials of a length are about the same place. Likelihoods that hardly differ mean
// nothing when the trials lie far apart: the function may be flat between them.
inline bool AreCloseLengths(double first, double second) {
  return std::abs(first - second) <= 0.05 * std::max(first, second) + 1e-6;
}

struct NoReport {
  void operator()(double /*fb*/, double /*fc*/) const {}
};

// Walks downhill from a and b until the function rises again. `report` gets the last two values
// before each step.
template <class Function, class Report = NoReport>
Bracket BracketMinimum(double a, double b, const Function& f, const Report& report = {}) {
  constexpr double kGolden = 1.618034;
  constexpr double kFarthest = 100.0;
  constexpr double kTiny = 1e-20;
  constexpr int kMaxPasses = 1000;  // a function that never rises again has no minimum to find

  double fa = f(a);
  double fb = f(b);
  if (fb > fa) {
    std::swap(a, b);
    std::swap(fa, fb);
  }
  double c = b + kGolden * (b - a);
  double fc = f(c);
  for (int pass = 0; fb > fc && pass < kMaxPasses; ++pass) {
    report(fb, fc);
    const double r = (b - a) * (fb - fc);
    const double q = (b - c) * (fb - fa);
    const double size = std::max(std::abs(q - r), kTiny);
    double u = b - ((b - c) * q - (b - a) * r) / (2.0 * (q - r > 0.0 ? size : -size));
    const double limit = b + kFarthest * (c - b);
    double fu = 0.0;
    if ((b - u) * (u - c) > 0.0) {
      fu = f(u);
      if (fu < fc) return {b, u, c, fb, fu, fc};
      if (fu > fb) return {a, b, u, fa, fb, fu};
      u = c + kGolden * (c - b);
      fu = f(u);
    } else if ((c - u) * (u - limit) > 0.0) {
      fu = f(u);
      if (fu < fc) {
        b = std::exchange(c, u);
        fb = std::exchange(fc, fu);
        u = c + kGolden * (c - b);
        fu = f(u);
      }
    } else {
      u = (u - limit) * (limit - c) >= 0.0 ? limit : c + kGolden * (c - b);
      fu = f(u);
    }
    a = std::exchange(b, std::exchange(c, u));
    fa = std::exchange(fb, std::exchange(fc, fu));
  }
  return {a, b, c, fa, fb, fc};
}

// Walks from `start` by growing factors until the function rises again or a bound is reached. All
// numbers are positive.
template <class Function>
Bracket BracketWithin(double lower, double start, double upper, const Function& f) {
  double factor = 1.1;
  const double fStart = f(start);
  double up = std::min(start * factor, upper);
  double fUp = f(up);
  const bool rising = fUp >= fStart;  // downhill is towards the lower bound
  Bracket bracket{up, start, start, fUp, fStart, fStart};
  if (!rising) bracket = {start, up, up, fStart, fUp, fUp};
  for (;;) {
    const double bound = rising ? lower : upper;
    if (bracket.b == bound) return bracket;
    factor *= factor;
    const double next =
        rising ? std::max(bracket.b / factor, lower) : std::min(bracket.b * factor, upper);
    const double value = f(next);
    bracket.c = next;
    bracket.fc = value;
    if (value >= bracket.fb) return bracket;
    bracket = {bracket.b, next, next, bracket.fb, value, value};
  }
}

// Golden-section search within ax, bx, cx; returns the place of the minimum and its value.
template <class Function>
std::pair<double, double> GoldenSection(double ax, double bx, double cx, double tolerance,
                                        int maxSteps, const Function& f) {
  constexpr double kLarge = 0.61803399;
  constexpr double kSmall = 1.0 - kLarge;
  double x0 = ax;
  double x3 = cx;
  const bool upperHalf = std::abs(cx - bx) > std::abs(bx - ax);
  double x1 = upperHalf ? bx : bx - kSmall * (bx - ax);
  double x2 = upperHalf ? bx + kSmall * (cx - bx) : bx;
  double f1 = f(x1);
  double f2 = f(x2);
  for (int step = 0;
       std::abs(x3 - x0) > tolerance * (std::abs(x1) + std::abs(x2)) && step < maxSteps; ++step) {
    if (f2 < f1) {
      x0 = x1;
      x1 = x2;
      x2 = kLarge * x2 + kSmall * x3;
      f1 = std::exchange(f2, 0.0);
      f2 = f(x2);
    } else {
      x3 = x2;
      x2 = x1;
      x1 = kLarge * x1 + kSmall * x0;
      f2 = std::exchange(f1, 0.0);
      f1 = f(x1);
    }
  }
  return f1 < f2 ? std::pair(x1, f1) : std::pair(x2, f2);
}

}  // namespace sorrel

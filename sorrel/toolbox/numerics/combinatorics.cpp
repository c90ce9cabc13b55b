/*
 * Computes factorials as logarithms, and from them binomial coefficients and probabilities, so
 * that large factorials do not overflow. Factln rests on Gammln and remembers small results
 * between calls; Bico and Pbinom build on Factln, while Choose multiplies directly.
 */
#include "sorrel/toolbox/numerics/combinatorics.hpp"

#include <algorithm>
#include <array>
#include <cmath>

#include "sorrel/base/console.hpp"

namespace sorrel {

double LnFact(int n) {
  double sum = 0.0;
  for (int i = 2; i <= n; ++i) sum += std::log(i);
  return sum;
}

double Gammln(double x) {
  constexpr std::array<double, 6> kCoefficients{76.18009173,  -86.50532033,  24.01409822,
                                                -1.231739516, 0.00120858003, -0.00000536382};
  const double y = x - 1.0;
  const double t = y + 5.5;
  double series = 1.0;
  // The Lanczos approximation: the divisors are x, x + 1 up to x + 5.
  for (int j = 0; j < 6; ++j) series += kCoefficients[j] / (y + 1.0 + j);
  return (y + 0.5) * std::log(t) - t + std::log(2.50662827465 * series);
}

double Factln(int n) {
  if (n < 0) Warn_And_Exit("\n. Err: negative factorial in routine FACTLN");
  // These logarithms are 0, the value that marks an empty place in the table, so they are answered
  // before it is used.
  if (n <= 1) return 0.0;
  static std::array<double, 101> known{};  // 0: not computed yet
  if (n >= static_cast<int>(known.size())) return Gammln(n + 1.0);
  if (known[n] == 0.0) known[n] = Gammln(n + 1.0);
  return known[n];
}

int Choose(int n, int k) {
  if (n < k) return 0;
  k = std::min(k, n - k);
  if (k <= 0) return 1;
  double ways = n - k + 1;
  // After step i the value is the number of ways to choose i of n - k + i, so the division leaves
  // no remainder. Choose(5, 3) uses k = 2 and goes from 4 to 4 * 5 / 2 = 10.
  for (int i = 2; i <= k; ++i) ways = ways * (n - k + i) / i;
  return static_cast<int>(ways);
}

double Bico(int n, int k) {
  // Rounds away the error of the logarithms.
  return std::floor(0.5 + std::exp(Factln(n) - Factln(k) - Factln(n - k)));
}

double Pbinom(int n, int k, double p) {
  return Bico(n, k) * std::pow(p, k) * std::pow(1.0 - p, n - k);
}

}  // namespace sorrel

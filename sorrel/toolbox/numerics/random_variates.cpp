/*
 * Turns uniform draws into normal, exponential and gamma ones. Normal draws between bounds come
 * from inverting the distribution function. The vectors start as independent standard normal
 * draws, which the Cholesky factor of the covariance matrix mixes before the mean is added.
 */
#include "sorrel/toolbox/numerics/random_variates.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "sorrel/base/random.hpp"
#include "sorrel/numerics/gamma_rates.hpp"
#include "sorrel/toolbox/numerics/distributions.hpp"
#include "sorrel/toolbox/numerics/matrix_factors.hpp"
#include "sorrel/toolbox/numerics/small_matrices.hpp"

namespace sorrel {
namespace {

// A draw that has a logarithm.
double PositiveUni() {
  double u = Uni();
  while (u == 0.0) u = Uni();
  return u;
}

void Add(std::span<const double> shift, std::vector<double>& x) {
  for (std::size_t i = 0; i < x.size(); ++i) x[i] += shift[i];
}

}  // namespace

double Rnorm(double mean, double sd) {
  // This is the Box-Muller method: u1 gives the radius and must not be 0, u2 gives the angle. The
  // sine partner is not used, so each normal draw takes at least two uniform ones.
  const double u1 = PositiveUni();
  const double u2 = Uni();
  return mean + sd * std::sqrt(-2.0 * std::log(u1)) * std::cos(6.283186 * u2);
}

double Rnorm_Trunc(double mean, double sd, double b1, double b2) {
  const double start = CDF_Normal(b1, mean, sd);
  const double end = CDF_Normal(b2, mean, sd);
  // With b1 at the mean and b2 far above it, a uniform 0.5 leads to the quantile of 0.75, about
  // 0.674. Swapped bounds only make the difference negative.
  const double quantile = PointNormal(start + (end - start) * Uni());
  // So far out in a tail, nearly all of the distribution lies at the inner bound.
  if (!std::isfinite(quantile)) return std::abs(b1 - mean) < std::abs(b2 - mean) ? b1 : b2;
  // Keeps rounding in the quantile from carrying the draw past a bound; clamp needs the smaller
  // bound first.
  return std::clamp(mean + sd * quantile, std::min(b1, b2), std::max(b1, b2));
}

std::vector<double> Rnorm_Multid(std::span<const double> mean, std::span<const double> cov, int d) {
  const std::vector<double> L = Cholesky_Decomp(cov, d);
  std::vector<double> z(d);
  for (double& value : z) value = Rnorm(0.0, 1.0);
  // L z has the covariance L L^T, which is `cov`.
  std::vector<double> x = Matrix_Mult(L, z, d, d, d, 1);
  Add(mean, x);
  return x;
}

// Coordinate i depends on the normal draws 0 to i only, so each draw has bounds of its own.
std::vector<double> Rnorm_Multid_Trunc(std::span<const double> mean, std::span<const double> cov,
                                       std::span<const double> b2, std::span<const double> b1,
                                       int d) {
  const std::vector<double> L = Cholesky_Decomp(cov, d);
  std::vector<double> z(d);
  for (int i = 0; i < d; ++i) {
    double drawn = mean[i];
    for (int j = 0; j < i; ++j) drawn += L[i * d + j] * z[j];
    const double spread = L[i * d + i];
    // Solves the bounds for z[i]. With drawn = 2, spread = 0.5 and bounds 1 and 3, it lies between
    // -2 and 2. The floor in Cholesky_Decomp keeps the spread above 0.
    z[i] = Rnorm_Trunc(0.0, 1.0, (b1[i] - drawn) / spread, (b2[i] - drawn) / spread);
  }
  std::vector<double> x = Matrix_Mult(L, z, d, d, d, 1);
  Add(mean, x);
  return x;
}

// The small addend keeps the logarithm finite for a uniform 0, which gives about 69 / lambda.
double Rexp(double lambda) { return -std::log(Uni() + 1e-30) / lambda; }

double Rgamma(double shape, double scale) {
  // Gamma draws of one scale add up in shape: for 2.5, two exponential draws and one gamma draw of
  // shape 0.5.
  const double whole = std::max(0.0, std::floor(shape));
  double sum = 0.0;
  for (int i = 0; i < whole; ++i) sum -= std::log(PositiveUni());
  return (sum + Ahrensdietergamma(shape - whole)) * scale;
}

double Ahrensdietergamma(double shape) {
  if (shape <= 0.0) return 0.0;
  // Rejection with two proposals, below 1 and above 1. For shape 0.5, b is about 1.18, so some 84
  // % of the tries go below.
  const double b = (shape + std::numbers::e) / std::numbers::e;
  for (;;) {
    const double p = b * Uni();
    const double u = Uni();
    if (p <= 1.0) {
      const double x = std::pow(p, 1.0 / shape);
      if (u < std::exp(-x)) return x;
    } else {
      const double x = -std::log((b - p) / shape);
      // The power is at most 1, and so a probability, only because x is at least 1 and the shape
      // below 1.
      if (u < std::pow(x, shape - 1.0)) return x;
    }
  }
}

}  // namespace sorrel

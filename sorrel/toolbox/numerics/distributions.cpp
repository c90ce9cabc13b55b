/*
 * Computes densities and distribution functions of the normal, exponential, gamma and Poisson
 * distributions. The gamma and Poisson densities are worked out as logarithms and raised at the
 * end, and the forms that take a mean and variance convert them and call the plain ones. Arguments
 * out of range mostly end the run after a message, though some are replaced and the work goes on.
 */
#include "sorrel/toolbox/numerics/distributions.hpp"

#include <cmath>
#include <limits>

#include "sorrel/base/console.hpp"
#include "sorrel/numerics/gamma_rates.hpp"
#include "sorrel/records/settings.hpp"

namespace sorrel {
namespace {

constexpr const char* kUnit = "numeric";
constexpr double kTwoPi = 6.283186;
// exp(500) is about 1e217, well within a double, whose limit lies near exp(709).
constexpr double kLargestExponent = 500.0;

}  // namespace

double Dnorm(double x, double mean, double sd) {
  const double z = (x - mean) / sd;
  return std::exp(-z * z / 2.0) / (sd * std::sqrt(kTwoPi));
}

double Dnorm_Moments(double x, double mean, double var) { return Dnorm(x, mean, std::sqrt(var)); }

double Bivariate_Normal_Density(double x, double y, double mean_x, double mean_y, double sd_x,
                                double sd_y, double rho) {
  const double u = (x - mean_x) / sd_x;
  const double v = (y - mean_y) / sd_y;
  // The correlation must lie strictly between -1 and 1, or the divisions below are by 0 or the
  // root has no value.
  const double rest = 1.0 - rho * rho;
  return std::exp(-(u * u + v * v - 2.0 * rho * u * v) / (2.0 * rest)) /
         (kTwoPi * sd_x * sd_y * std::sqrt(rest));
}

double Dexp(double x, double lambda) { return lambda * std::exp(-lambda * x); }

double Dgamma(double x, double shape, double scale) {
  // True for infinity alone. An x that is not a number passes both tests here and is stopped at
  // the check of v.
  if (x > std::numeric_limits<double>::max()) {
    Sorrel_Printf("\n. WARNING: huge value of x -> x = %G", x);
    x = 1e10;
  } else if (x < 1e-10) {
    // The density is 0 below 0, which is an answer and needs no warning.
    if (x < 0.0) return 0.0;
    Sorrel_Printf("\n. WARNING: small value of x -> x = %G", x);
    x = 1e-10;
  }
  if (scale < 0.0 || shape < 0.0) {
    Sorrel_Printf("\n. scale=%f shape=%f", scale, shape);
    Exit("\n");
  }
  const double v =
      (shape - 1.0) * std::log(x) - shape * std::log(scale) - x / scale - LnGamma(shape);
  // Negated so that a v that is not a number ends the run as well.
  if (!(v < kLargestExponent)) {
    Sorrel_Printf("\n. WARNING v=%f x=%f shape=%f scale=%f", v, x, shape, scale);
    Sorrel_Printf("\n. log(x) = %G LnGamma(shape)=%G", std::log(x), LnGamma(shape));
    Exit("\n");
  }
  return std::exp(v);
}

double Dgamma_Moments(double x, double mean, double var) {
  if (var < 1e-20 || mean < 1e-20) {
    Sorrel_Printf("\n. var=%f mean=%f", var, mean);
    Sorrel_Printf("\n. Err in file %s at line %d\n", kUnit, __LINE__);
    Exit("\n");
  }
  // The mean is shape * scale and the variance shape * scale^2. A mean of 3 and variance of 2 give
  // shape 4.5 and scale 2/3.
  return Dgamma(x, mean * mean / var, var / mean);
}

double Dpois(double x, double lambda) {
  if (x < 0.0) {
    Sorrel_Printf("\n. x = %f", x);
    InternalError();
  }
  // LnGamma(x + 1) stands for ln(x!), so x need not be a whole number.
  const double v = x * std::log(lambda) - lambda - LnGamma(x + 1.0);
  if (v < kLargestExponent) return std::exp(v);
  Sorrel_Printf("\n. WARNING v=%f x=%f param=%f", v, x, lambda);
  // Too large an exponent is capped here, where Dgamma would end the run.
  return std::exp(kLargestExponent);
}

double CDF_Normal(double x, double mean, double sd) {
  const double z = std::abs(x - mean) / sd;
  const double t = 1.0 / (1.0 + 0.2316419 * z);
  const double series =
      0.31938153 + t * (-0.356563782 + t * (1.781477937 + t * (-1.821255978 + t * 1.330274429)));
  // A polynomial approximation of the area beyond the distance z, which holds for z >= 0. Symmetry
  // covers the other side: at the mean the tail is 0.5, and above it the result is 1 - tail.
  const double tail = 0.39894228 * std::exp(-z * z / 2.0) * t * series;
  return x >= mean ? 1.0 - tail : tail;
}

double CDF_Gamma(double x, double shape, double scale) {
  return IncompleteGamma(x / scale, shape, LnGamma(shape));
}

double CDF_Pois(double x, double lambda) {
  if (lambda < kSmallestPositive || x < 0.0) {
    Sorrel_Printf("\n. param = %G x=%G", lambda, x);
    InternalError();
  }
  // Shape `lambda` and scale 1 make both mean and variance `lambda`.
  return IncompleteGamma(x, lambda, LnGamma(lambda));
}

}  // namespace sorrel

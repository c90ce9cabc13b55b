#pragma once

namespace sorrel {

double Dnorm(double x, double mean, double sd);
double Dnorm_Moments(double x, double mean, double var);

// `rho` is the correlation.
double Bivariate_Normal_Density(double x, double y, double mean_x, double mean_y, double sd_x,
                                double sd_y, double rho);

double Dexp(double x, double lambda);

// Values of x that are infinite or next to 0 are replaced, after a warning, by 1e10 and 1e-10.
double Dgamma(double x, double shape, double scale);
double Dgamma_Moments(double x, double mean, double var);

double Dpois(double x, double lambda);

// Right to 1e-7.
double CDF_Normal(double x, double mean, double sd);

double CDF_Gamma(double x, double shape, double scale);

// The gamma distribution with the mean and variance of the Poisson distribution, which it comes
// close to for large `lambda`.
double CDF_Pois(double x, double lambda);

}  // namespace sorrel

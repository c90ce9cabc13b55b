#pragma once

#include <span>
#include <vector>

namespace sorrel {

double Rnorm(double mean, double sd);

// A normal draw between two bounds, given in either order.
double Rnorm_Trunc(double mean, double sd, double b1, double b2);

// A draw from the normal distribution of `d` dimensions; `cov` is its covariance matrix.
std::vector<double> Rnorm_Multid(std::span<const double> mean, std::span<const double> cov, int d);

// The same with every coordinate i between b1[i] and b2[i].
std::vector<double> Rnorm_Multid_Trunc(std::span<const double> mean, std::span<const double> cov,
                                       std::span<const double> b2, std::span<const double> b1,
                                       int d);

double Rexp(double lambda);

// Mean shape * scale.
double Rgamma(double shape, double scale);

// A gamma draw with scale 1 for a shape below 1; 0 when the shape is not positive.
double Ahrensdietergamma(double shape);

}  // namespace sorrel

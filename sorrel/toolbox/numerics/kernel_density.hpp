#pragma once

#include <span>
#include <vector>

namespace sorrel {

// Densities estimated from samples, with a Gaussian kernel whose width follows from their spread.
// The samples must not all be equal.
double Univariate_Kernel_Density_Estimate(double x, std::span<const double> samples);

// `samples` has an array for each coordinate.
double Multivariate_Kernel_Density_Estimate(std::span<const double> point,
                                            std::span<const std::vector<double>> samples);

}  // namespace sorrel

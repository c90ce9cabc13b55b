/*
 * Averages Gaussian bumps centred on the samples. The bumps get narrower as the samples grow in
 * number. With several coordinates each has a width of its own, and the kernel is the product over
 * the coordinates.
 */
#include "sorrel/toolbox/numerics/kernel_density.hpp"

#include <cmath>

#include "sorrel/toolbox/numerics/small_matrices.hpp"

namespace sorrel {

double Univariate_Kernel_Density_Estimate(double x, std::span<const double> samples) {
  const double n = static_cast<double>(samples.size());
  // With 32 samples the power is 0.5, so the width is 0.53 standard deviations.
  const double width = 1.06 * std::sqrt(Var(samples)) * std::pow(n, -1.0 / 5.0);
  double sum = 0.0;
  for (const double sample : samples) {
    const double z = (sample - x) / width;
    sum += std::exp(-z * z / 2.0);
  }
  return 0.3989423241103187 * sum / (n * width);
}

double Multivariate_Kernel_Density_Estimate(std::span<const double> point,
                                            std::span<const std::vector<double>> samples) {
  const double dimensions = static_cast<double>(point.size());
  const double n = static_cast<double>(samples[0].size());
  // Collects the whole divisor: the Gaussian constant, the number of samples and, in the loop
  // below, each width.
  double volume = std::pow(6.283185, dimensions / 2.0) * n;
  std::vector<double> widths;
  for (const std::vector<double>& coordinate : samples) {
    // In one dimension the exponent is also -1/5, but without the factor 1.06 of the univariate
    // form.
    widths.push_back(std::sqrt(Var(coordinate)) * std::pow(n, -1.0 / (dimensions + 4.0)));
    volume *= widths.back();
  }
  double sum = 0.0;
  for (std::size_t sample = 0; sample < samples[0].size(); ++sample) {
    double squares = 0.0;
    for (std::size_t i = 0; i < point.size(); ++i) {
      const double z = (samples[i][sample] - point[i]) / widths[i];
      squares += z * z;
    }
    // Adding the squares first takes one exponential for the product of all the kernels.
    sum += std::exp(-squares / 2.0);
  }
  return sum / volume;
}

}  // namespace sorrel

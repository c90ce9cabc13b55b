/*
 * Compares both estimators with normal densities, first on many random draws with a wide
 * tolerance, then on two samples where the answer can be worked out.
 */
#include "sorrel/toolbox/numerics/kernel_density.hpp"

#include <cmath>

#include <gtest/gtest.h>

#include "sorrel/base/random.hpp"
#include "sorrel/toolbox/numerics/distributions.hpp"
#include "sorrel/toolbox/numerics/random_variates.hpp"

namespace sorrel {
namespace {

TEST(KernelDensityTest, FindsTheDensityThatTheSamplesComeFrom) {
  SeedRandom(1);
  std::vector<std::vector<double>> samples(2);
  for (int i = 0; i < 5000; ++i) {
    samples[0].push_back(Rnorm(1, 2));
    samples[1].push_back(Rnorm(-1, 0.5));
  }
  for (const double z : {-1.0, 0.0, 0.7}) {
    // The point lies z standard deviations from the first mean and -z from the second. The
    // coordinates are drawn independently, so their joint density is the product of the two.
    const double x = 1 + 2 * z;
    const double y = -1 - 0.5 * z;
    const double density = Dnorm(x, 1, 2);
    EXPECT_NEAR(Univariate_Kernel_Density_Estimate(x, samples[0]), density, 0.015);
    // The span covers just the first coordinate, which makes this a one-dimensional estimate.
    EXPECT_NEAR(Multivariate_Kernel_Density_Estimate(std::vector<double>{x}, {samples.data(), 1}),
                density, 0.015);
    EXPECT_NEAR(Multivariate_Kernel_Density_Estimate(std::vector<double>{x, y}, samples),
                density * Dnorm(y, -1, 0.5), 0.015);
  }
}

// Two samples at a distance of 2 have a spread of 1.
TEST(KernelDensityTest, TakesItsWidthFromTheSpread) {
  const std::vector<std::vector<double>> samples{{0.0, 2.0}};
  // Two samples and one dimension give the power 2^(-1/5) in both functions. The point 1 is at a
  // distance of 1 from both samples, so the average equals a single kernel.
  const double width = std::pow(2.0, -0.2);
  EXPECT_NEAR(Univariate_Kernel_Density_Estimate(1.0, samples[0]), Dnorm(1.0, 0.0, 1.06 * width),
              1e-6);
  EXPECT_NEAR(Multivariate_Kernel_Density_Estimate(std::vector<double>{1.0}, samples),
              Dnorm(1.0, 0.0, width), 1e-6);
}

}  // namespace
}  // namespace sorrel

/*
 * Compares log densities with known values. The families with a common signature run through one
 * parameterised test at two points, while the fixed prior, the truncated gamma and the lognormal
 * given by its mean have tests of their own.
 */
#include "kestrel/numerics/prior_densities.hpp"

#include <cmath>
#include <string>
#include <vector>

#include <gmock/gmock.h>

namespace kestrel {
namespace {

struct PriorCase {
  std::string name;
  KesFlt (*density)(KesFlt, std::span<const KesFlt>);
  std::vector<KesFlt> parameters;
  KesFlt at2_5, at0_5;  // the logarithms of the density
};
class PriorTest : public testing::TestWithParam<PriorCase> {};

TEST_P(PriorTest, GivesTheLogarithmOfTheDensity) {
  const PriorCase& prior = GetParam();
  // The expected values are rounded to ten or more decimals, so the tolerance can't be much
  // tighter.
  EXPECT_NEAR(prior.density(2.5, prior.parameters), prior.at2_5, 2e-10);
  EXPECT_NEAR(prior.density(0.5, prior.parameters), prior.at0_5, 2e-10);
}
// At both points the truncated normal lies 0.46114909 above the normal with the same parameters,
// as the correction doesn't depend on x.
INSTANTIATE_TEST_SUITE_P(
    Families, PriorTest,
    testing::Values(
        PriorCase{"Uniform", LnPriorProbUniform, {0.0, 10.0}, -std::log(10.0), -std::log(10.0)},
        PriorCase{
            "Exponential", LnPriorProbExponential, {2.0}, std::log(2.0) - 5.0, std::log(2.0) - 1.0},
        PriorCase{"Normal", LnPriorProbNormal, {1.0, 3.0}, -2.14255082187, -2.03143971076},
        PriorCase{"TruncatedNormal",
                  LnPriorProbTruncatedNormal,
                  {1.0, 3.0},
                  -1.68140173095,
                  -1.57029061984},
        PriorCase{"Lognormal", LnPriorProbLognormal, {4.6, 2.3}, -3.95072004889, -3.70684859232},
        PriorCase{"Gamma", LnPriorProbGamma, {0.3, 7.0}, -18.6534284624, -3.52682192371}),
    [](const auto& test) { return test.param.name; });

TEST(PriorTest, FixedAllowsItsValueOnly) {
  const std::vector<KesFlt> p = {0.5};
  // The difference of 1e-6 is within the tolerance of 1e-5; the 1e-4 on the next line is not.
  EXPECT_EQ(LnPriorProbFix(0.500001, p), 0.0);
  EXPECT_EQ(LnPriorProbFix(0.5001, p), -1000000.0);
}

TEST(LnProbTest, GammaDensities) {
  EXPECT_NEAR(LnProbTruncGamma(3.0, 2.0, 2.5, 1.0, 4.0), -1.37002690881, 1e-7);
  // The rates of very short branches: nearly all of the distribution lies below the minimum.
  EXPECT_NEAR(LnProbTruncGamma(1e-7, 1e-7, 2.0, 1e-8F, 100.0), -3.82976372468, 1e-7);
}

TEST(LnProbTest, LognormalByMeanAndVariance) {
  // The parameters describe x and not ln x, unlike those of the Lognormal case above.
  EXPECT_NEAR(LnProbTK02LogNormal(2.0, 0.7, 2.5), -1.20899582878, 1e-10);
}

}  // namespace
}  // namespace kestrel

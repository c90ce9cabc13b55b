/*
 * Checks log ratios of prior densities against the log densities they come from. The parameterised
 * test subtracts two log densities of one family and compares the difference with the ratio
 * function; each case brings both as function pointers, so they must share these signatures. The
 * other tests compare with fixed numbers.
 */
#include "kestrel/toolbox/prior_ratios.hpp"

#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "kestrel/numerics/prior_densities.hpp"

namespace kestrel {
namespace {

struct RatioCase {
  std::string name;
  KesFlt (*density)(KesFlt, std::span<const KesFlt>);
  KesFlt (*ratio)(KesFlt, KesFlt, std::span<const KesFlt>);
  std::vector<KesFlt> parameters;
};
class PriorRatioTest : public testing::TestWithParam<RatioCase> {};

TEST_P(PriorRatioTest, IsThatOfTheDensities) {
  const auto& [name, density, ratio, parameters] = GetParam();
  // The first value belongs to the numerator; exchanging the two turns the sign.
  EXPECT_NEAR(ratio(2.5, 0.5, parameters), density(2.5, parameters) - density(0.5, parameters),
              2e-10);
}
INSTANTIATE_TEST_SUITE_P(
    Families, PriorRatioTest,
    testing::Values(RatioCase{"Uniform", LnPriorProbUniform, LnProbRatioUniform, {0.0, 10.0}},
                    RatioCase{"Exponential", LnPriorProbExponential, LnProbRatioExponential, {2.0}},
                    RatioCase{"Normal", LnPriorProbNormal, LnProbRatioNormal, {1.0, 3.0}},
                    RatioCase{"TruncatedNormal",
                              LnPriorProbTruncatedNormal,
                              LnProbRatioTruncatedNormal,
                              {1.0, 3.0}},
                    RatioCase{"Lognormal", LnPriorProbLognormal, LnProbRatioLognormal, {4.6, 2.3}},
                    RatioCase{"Gamma", LnPriorProbGamma, LnProbRatioGamma, {0.3, 7.0}}),
    [](const auto& test) { return test.param.name; });

// An excluded first value decides the result, even when the second is excluded too.
TEST(PriorRatioTest, TruncatedNormalExcludesValuesUpToZero) {
  const std::vector<KesFlt> p = {1.0, 3.0};
  EXPECT_EQ(LnProbRatioTruncatedNormal(0.0, 2.0, p), -1000000.0);
  EXPECT_EQ(LnProbRatioTruncatedNormal(-1.0, -1.0, p), -1000000.0);
  EXPECT_EQ(LnProbRatioTruncatedNormal(1.0, -1.0, p), 9.999999562023526e24);
}

// With mean 2.0 and variance 0.7 the logarithm has variance ln(1 + 0.7 / 4), about 0.161. The log
// density is about -1.209 at 2.5 and -4.599 at 0.5.
TEST(PriorRatioTest, LognormalByMeanAndVariance) {
  EXPECT_NEAR(LnRatioTK02LogNormal(2.0, 0.7, 2.5, 0.5), -1.20899582878 + 4.598895865, 1e-9);
}

// The shape comes first: shape and rate 3 give 3 ln 3 - ln 2 + 2 ln 2.5 - 7.5, about -3.065.
TEST(PriorRatioTest, GammaByItsShape) {
  EXPECT_NEAR(LnProbScaledGamma(3.0, 2.5), -3.06472885081, 1e-10);
  EXPECT_NEAR(PsiGammaLnProb(0.7, 2.5), -2.12782898679, 1e-9);
  EXPECT_NEAR(PsiGammaLnRatio(0.7, 2.5, 0.5), -2.12782898679 + 1.05455118657, 1e-9);
}

}  // namespace
}  // namespace kestrel

/*
 * Checks the generator against exact states and the samplers against known distributions. Each
 * distribution case supplies a draw function and three quantiles, and one parameterised test
 * counts how many draws fall below them. Separate tests cover the extreme shapes, where the
 * samplers leave their usual path. Fixed seeds make every run repeat the same draws.
 */
#include "kestrel/numerics/random_variables.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numeric>
#include <string>
#include <vector>

#include <gmock/gmock.h>

namespace kestrel {
namespace {

TEST(RandomNumberTest, IsTheMinimalStandardGenerator) {
  Seed seed = 1;
  EXPECT_DOUBLE_EQ(RandomNumber(seed), 16807.0 / 2147483647.0);
  // Starts at 1 because the first of the 10000 draws was made above.
  for (int draw = 1; draw < 10000; ++draw) RandomNumber(seed);
  EXPECT_EQ(seed, 1043618065);  // the published check value
}

TEST(RandomNumberTest, StaysBetweenZeroAndOneAtTheLastSeed) {
  // Here high is 1 and low is 0, so the step yields -2836 and adding the modulus gives 2147480811.
  Seed seed = 127773;  // leads to the negative intermediate result
  RandomNumber(seed);
  EXPECT_EQ(seed, 2147480811);
  seed = 739806647;  // its successor is 2147483646
  EXPECT_LT(RandomNumber(seed), 1.0);
  EXPECT_EQ(seed, 2147483646);
}

// A tenth, a half and nine tenths of the draws lie below these quantiles.
struct DistributionCase {
  // Becomes part of the test's name, so it must be unique and hold only letters, digits and
  // underscores.
  std::string name;
  std::function<KesFlt(Seed&)> draw;
  std::array<KesFlt, 3> quantiles;
};
class RandomVariableTest : public testing::TestWithParam<DistributionCase> {};

TEST_P(RandomVariableTest, FollowsItsDistribution) {
  constexpr int kDraws = 40000;
  Seed seed = 20031;
  std::vector<KesFlt> values(kDraws);
  std::ranges::generate(values, [&] { return GetParam().draw(seed); });
  const std::array<KesFlt, 3> expected = {0.1, 0.5, 0.9};
  for (int i = 0; i < 3; ++i) {
    const auto below = std::ranges::count_if(
        values, [&](KesFlt value) { return value < GetParam().quantiles[i]; });
    // Standard deviation of a binomial share. At 0.5 it is 0.0025, so the share may be off by
    // 0.00875; at 0.1 and 0.9 it is 0.0015, which allows 0.00525.
    const KesFlt deviation = std::sqrt(expected[i] * (1.0 - expected[i]) / kDraws);
    EXPECT_NEAR(static_cast<KesFlt>(below) / kDraws, expected[i], 3.5 * deviation);
  }
}

DistributionCase Gamma(const std::string& name, KesFlt shape, std::array<KesFlt, 3> quantiles) {
  return {name, [shape](Seed& seed) { return RndGamma(seed, shape); }, quantiles};
}

DistributionCase FirstProportion(const std::string& name, const std::vector<KesFlt>& alpha,
                                 std::array<KesFlt, 3> quantiles) {
  // Copies alpha, because the function is called long after the argument is gone. The first
  // proportion alone follows a beta distribution with alpha[0] and the sum of the other shapes.
  const auto draw = [alpha](Seed& seed) {
    std::vector<KesFlt> z(alpha.size());
    DirichletRandomVariable(alpha, z, seed);
    return z[0];
  };
  return {name, draw, quantiles};
}

// The gamma shapes reach all three branches of RndGamma, with 0.99 and 1 close to where they meet.
// A rate of 4 divides the quantiles of shape 1.5 by 4, and the log-normal median is exp(1).
INSTANTIATE_TEST_SUITE_P(
    Distributions, RandomVariableTest,
    testing::Values(
        Gamma("GammaShape0_05", 0.05, {5.844632057e-21, 5.573878441e-07, 0.07631711391}),
        Gamma("GammaShape0_5", 0.5, {0.007895387047, 0.2274682116, 1.352771727}),
        Gamma("GammaShape0_99", 0.99, {0.1023786158, 0.6834703515, 2.285210807}),
        Gamma("GammaShape1", 1.0, {0.1053605157, 0.6931471806, 2.302585093}),
        Gamma("GammaShape1_5", 1.5, {0.2921871871, 1.182986942, 3.125694316}),
        Gamma("GammaShape1000", 1000.0, {959.6939327, 999.6666864, 1040.734308}),
        DistributionCase{"GammaWithRate",
                         [](Seed& seed) { return GammaRandomVariable(seed, 1.5, 4.0); },
                         {0.2921871871 / 4, 1.182986942 / 4, 3.125694316 / 4}},
        FirstProportion("DirichletOfTwo", {2.0, 2.0}, {0.1958001057, 0.5, 0.8041998943}),
        FirstProportion("DirichletOfThree", {0.3, 3.0, 0.7},
                        {9.630822859e-05, 0.02151864440, 0.2309913450}),
        DistributionCase{"LogNormal",
                         [](Seed& seed) { return LogNormalRandomVariable(1.0, 0.5, seed); },
                         {1.432217893, 2.718281828, 5.159170356}},
        DistributionCase{"PsiGamma",
                         [](Seed& seed) { return PsiGammaRandomVariable(seed, 0.7); },
                         {0.1122726678, 1.380053228, 5.951864325}}),
    [](const auto& test) { return test.param.name; });

// At this shape about 99 of 100 gamma proposals count as 0, so usually all four variates vanish
// and the draw has to be repeated.
TEST(RandomVariableTest, DirichletWithTinyShapesGivesProportions) {
  const std::array<KesFlt, 4> alpha = {0.0001, 0.0001, 0.0001, 0.0001};
  std::array<KesFlt, 4> z{};
  std::array<int, 4> largest{};
  Seed seed = 5;
  for (int draw = 0; draw < 400; ++draw) {
    DirichletRandomVariable(alpha, z, seed);
    ASSERT_NEAR(std::accumulate(z.begin(), z.end(), 0.0), 1.0, 1e-12);
    ++largest[std::ranges::max_element(z) - z.begin()];
  }
  // Equal shapes make each element the largest in about 100 of 400 draws, with a standard
  // deviation near 8.7.
  EXPECT_THAT(largest, testing::Each(testing::AllOf(testing::Gt(60), testing::Lt(140))));
}

// Without the early return, 3 * shape would overflow to infinity.
TEST(RandomVariableTest, AHugeGammaShapeIsAsGoodAsItsMean) {
  Seed seed = 1;
  EXPECT_EQ(RndGamma(seed, 1e308), 1e308);
}

TEST(RandomVariableTest, ReportsAGammaShapeOfZeroAndDrawsNothing) {
  Seed seed = 77;
  testing::internal::CaptureStdout();
  EXPECT_EQ(RndGamma(seed, 0.0), 0.0);
  // One line break comes from the text and the other from puts.
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "Gamma parameter less than zero\n\n");
  EXPECT_EQ(seed, 77);
}

}  // namespace
}  // namespace kestrel

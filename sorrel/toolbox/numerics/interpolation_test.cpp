/*
 * Compares interpolation and slopes with functions whose answers are known, and expects RunEnd for
 * equal places and for a step of 0.
 */
#include "sorrel/toolbox/numerics/interpolation.hpp"

#include <cmath>
#include <vector>

#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

TEST(PolintTest, ReproducesAPolynomial) {
  const auto cubic = [](double x) { return 2.0 - x + 0.5 * x * x * x; };
  // Four points fix a cubic, and their order doesn't matter. The places tried include one of the
  // points, -1, and two outside their range, -4 and 10.
  const std::vector<double> places{3.0, -1.0, 0.5, 2.0};
  std::vector<double> values;
  for (const double place : places) values.push_back(cubic(place));
  for (const double x : {-4.0, -1.0, 0.7, 1.9, 2.9, 10.0}) {
    EXPECT_NEAR(Polint(places, values, x).value, cubic(x), 1e-10) << x;
  }
  // The equal places are not neighbours, so their gap of 0 turns up only in round m = 2.
  EXPECT_THROW(Polint(std::vector<double>{1, 2, 1}, values, 0.0), RunEnd);
}

TEST(NumDerivativesOneParamTest, ExtrapolatesToAStepOfZero) {
  double x = 1.0;
  const Objective exponential = [&x] { return std::exp(x); };
  // The exponential is its own derivative, so this number serves both as f0 and as the expected
  // slope.
  const double slope = std::exp(1.0);
  const Estimate rough = Num_Derivatives_One_Param(exponential, slope, x, 0.1, false);
  EXPECT_NEAR(rough.value, (std::exp(1.1) - slope) / 0.1, 1e-12);
  const Estimate precise = Num_Derivatives_One_Param(exponential, slope, x, 0.1, true);
  EXPECT_NEAR(precise.value, slope, 1e-5);
  EXPECT_LE(std::abs(precise.value - slope), precise.error);
  EXPECT_EQ(x, 1.0);
  EXPECT_THROW(Num_Derivatives_One_Param(exponential, slope, x, 0.0, false), RunEnd);
}

TEST(NumDerivativeSeveralParamTest, ChangesOneParameterAtATime) {
  std::vector<double> p{2.0, 3.0};
  std::vector<double> gradient(2);
  Num_Derivative_Several_Param(
      p, 0.5, [&p] { return p[0] * p[0] * p[1]; }, gradient);
  // The base value is 12. (18.75 - 12) / 0.5 = 13.5, and (14 - 12) / 0.5 = 4 if the first
  // parameter is back at 2.
  EXPECT_EQ(gradient, (std::vector<double>{13.5, 4.0}));
  EXPECT_EQ(p, (std::vector<double>{2.0, 3.0}));
}

}  // namespace
}  // namespace sorrel

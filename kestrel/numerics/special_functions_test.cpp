/*
 * Compares the special functions with reference values chosen to reach their different branches.
 * Tables of points go through one helper with an absolute tolerance, while values that span many
 * orders of magnitude are compared as ratios. Several expected values follow from closed forms.
 */
#include "kestrel/numerics/special_functions.hpp"

#include <array>
#include <cmath>
#include <functional>
#include <vector>

#include <gmock/gmock.h>

#include "kestrel/base/processes.hpp"

namespace kestrel {
namespace {

using testing::DoubleNear;
using testing::Pointwise;

struct Point {
  // Arguments left out of a braced list are 0, which lets functions of two arguments share the
  // table.
  std::array<KesFlt, 3> arguments;
  KesFlt expected;
};

void ExpectNear(const std::function<KesFlt(KesFlt, KesFlt, KesFlt)>& function, KesFlt tolerance,
                const std::vector<Point>& points) {
  for (const auto& [a, expected] : points) {
    EXPECT_NEAR(function(a[0], a[1], a[2]), expected, tolerance)
        << "at " << a[0] << ", " << a[1] << ", " << a[2];
  }
}

TEST(SpecialFunctionsTest, FactorialAndGammaQuantile) {
  EXPECT_EQ(LnFactorial(1), 0.0);
  EXPECT_NEAR(LnFactorial(10), std::log(3628800.0), 1e-12);
  // Shape 1 is the exponential distribution, whose median is log(2) divided by the rate.
  EXPECT_NEAR(QuantileGamma(0.5, 1.0, 4.0), std::log(2.0) / 4.0, 1e-8);
}

TEST(SpecialFunctionsTest, NormalDistribution) {
  // -1.29 and -1.27 lie on either side of the switch between the two approximations.
  for (const auto& [x, tail] : {std::pair{-9.0, 1.12858840595e-19},
                                {-5.0, 2.86651571879e-7},
                                {-1.29, 0.0985253290497},
                                {-1.27, 0.102042315075},
                                {0.0, 0.5}}) {
    // The lower tail is held to a relative error, since an absolute one would let 0 pass for
    // 1.1e-19.
    EXPECT_NEAR(CdfNormal(x) / tail, 1.0, 1e-10) << x;
    EXPECT_NEAR(CdfNormal(-x), 1.0 - tail, 1e-11) << x;
  }
  EXPECT_EQ(CdfNormal(10.5), 1.0);
  EXPECT_EQ(CdfNormal(-10.5), 0.0);
}

TEST(SpecialFunctionsTest, BivariateNormal) {
  // With both limits at 0 the value is 1/4 + asin(r) / (2 pi). 0.69 and 0.75 lie on either side of
  // the change of method at 0.7, and 1 and -1 skip the integral.
  ExpectNear(LBinormal, 5e-7,
             {{{0, 0, 0}, 0.25},
              {{0, 0, 0.5}, 1.0 / 3.0},
              {{1, -0.5, 0.3}, 0.13325613545},
              {{-1, -2, -0.6}, 0.818629585101},
              {{1.6, 1.5, 0.69}, 0.0242689312644},
              {{0, 0, -0.9}, 0.0717831465644},
              {{1, -0.5, 0.75}, 0.156903975179},
              {{1, 1.2, 0.99}, 0.113975277398},
              {{-1, 0.3, -0.95}, 0.223916290657},
              {{0.3, 0.7, 1}, 1 - 0.758036347777},
              {{-0.5, 0.2, -1}, 0.691462461274 - 0.579259709439}});
  // A limit of 20 is as good as infinite, so the result is the other variable's own distribution,
  // such as 0.8413 at 1. These limits also put large exponents into the strong correlation
  // formula.
  ExpectNear(CdfBinormal, 5e-7,
             {{{0.3, -1, -0.95}, 0.000482966777},
              {{20, 20, 0.8}, 1},
              {{20, -20, 0.8}, 0},
              {{1, 20, 0.9}, 0.841344746069},
              {{-1, 20, 0.9}, 0.158655253931},
              {{-1, 20, -0.9}, 0.158655253931}});
}

TEST(SpecialFunctionsTest, OwensT) {
  // Doubling h and the second argument checks that only their ratio counts. The points cover h =
  // 0, the series (0.1, 20), the reduced limit (1, 8) and the cutoff above 15.
  ExpectNear([](KesFlt h, KesFlt a, KesFlt) { return Tha(2.0 * h, 2.0, a, 1.0); }, 2e-6,
             {{{0, 1}, 0.125},
              {{0.1, 0.5}, 0.0733949971269},
              {{0.1, 20}, 0.229917891644},
              {{1, 1}, 0.0667418821657},
              {{-1, 1}, 0.0667418821657},
              {{2, -3}, -0.0113750659715},
              {{1, 8}, 0.0793276269657},
              {{16, 1}, 0}});
  // A zero last argument means an infinite a, with the sign taken from the third.
  EXPECT_NEAR(Tha(-1.0, 1.0, -1.0, 0.0), -0.158655253931 / 2.0, 1e-10);
}

TEST(SpecialFunctionsTest, IncompleteBeta) {
  // With beta = 1 the function is x^alpha, so 0.001^0.4 = 0.0631. The shapes of 100000 make the
  // continued fraction run long.
  ExpectNear(IncompleteBetaFunction, 1e-6,
             {{{2, 3, 0}, 0},
              {{2, 3, 1}, 1},
              {{0.01, 0.01, 0.1}, 0.489202529174},
              {{0.4, 1, 0.001}, 0.063095734448},
              {{2, 3, 0.5}, 0.6875},
              {{30, 5, 0.9}, 0.750408283788},
              {{1000, 0.001, 0.999999}, 0.00631284872857},
              {{100000, 100000, 0.501}, 0.814453255327},
              {{100000, 200000, 0.333}, 0.349403171717}});
  EXPECT_THROW(IncompleteBetaFunction(2.0, 3.0, 1.5), FatalError);
}

TEST(SpecialFunctionsTest, BetaQuantiles) {
  // For shapes 0.4 and 1 the quantile is p^2.5, so 0.01 gives 1e-5, close to the border where
  // steps must shrink.
  ExpectNear(BetaQuantile, 3e-7,
             {{{0.4, 1, 0.1}, 0.0031622776602},
              {{0.4, 1, 0.01}, 1e-5},
              {{0.5, 0.5, 0.125}, 0.0380602337444},
              {{2, 3, 0.9}, 0.679539416278},
              {{100000, 100000, 0.05}, 0.498161001659}});
  std::array<KesFlt, 4> values{};
  BetaBreaks(1.0, 1.0, values);
  EXPECT_THAT(values, Pointwise(DoubleNear(1e-6), {0.125, 0.375, 0.625, 0.875}));
}

TEST(SpecialFunctionsTest, ExponentialOfDigamma) {
  EXPECT_EQ(PsiExp(0.0), 0.0);
  // 0.01 to 1 need the recurrence and 8.6 goes straight to the series. For large x the result
  // approaches x - 0.5.
  for (const auto& [x, expected] : {std::pair{0.01, 2.12306040265e-44},
                                    {0.1, 2.97180800818e-5},
                                    {1.0, 0.561459483567},
                                    {8.6, 8.10513204597},
                                    {1e6, 999999.5}}) {
    EXPECT_NEAR(PsiExp(x) / expected, 1.0, 1e-9) << x;
  }
}

}  // namespace
}  // namespace kestrel

/*
 * Runs BracketMinimum and GoldenSection one after the other on functions whose minimum is known:
 * the first goes from the start to three points around the minimum, the second narrows them down
 * to the place.
 */
#include "sorrel/numerics/line_search.hpp"

#include <functional>
#include <string>

#include <gtest/gtest.h>

namespace sorrel {
namespace {

struct FunctionCase {
  std::string name;
  std::function<double(double)> f;
  double lower, start, upper, minimum;
};
class LineSearchTest : public testing::TestWithParam<FunctionCase> {};

TEST_P(LineSearchTest, FindsTheMinimum) {
  const FunctionCase& function = GetParam();
  // From 5 and 5.1 the parabola rises, so BracketMinimum has to turn round to reach 2.
  const Bracket bracket = BracketMinimum(function.start, function.start + 0.1, function.f);
  EXPECT_LE(bracket.fb, bracket.fa);
  EXPECT_LE(bracket.fb, bracket.fc);
  const auto [place, value] =
      GoldenSection(bracket.a, bracket.b, bracket.c, 1e-9, 1000, function.f);
  EXPECT_NEAR(place, function.minimum, 1e-6);
  // Exact, since GoldenSection returns a value together with the place where it was computed.
  EXPECT_EQ(value, function.f(place));
}
INSTANTIATE_TEST_SUITE_P(
    Functions, LineSearchTest,
    testing::Values(
        FunctionCase{"Parabola", [](double x) { return (x - 2) * (x - 2); }, -10, 5, 30, 2},
        FunctionCase{"SteepOnOneSide", [](double x) { return std::exp(x) - 3 * x; }, -50, -20, 9,
                     std::log(3.0)},
        FunctionCase{"Corner", [](double x) { return std::abs(x - 0.7); }, 0, 0.1, 4, 0.7}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace sorrel

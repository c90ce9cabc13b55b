#include "kestrel/numerics/discrete_gamma.hpp"

#include <numeric>
#include <string>
#include <vector>

#include <gmock/gmock.h>

namespace kestrel {
namespace {

using testing::DoubleNear;
using testing::Each;
using testing::Pointwise;

struct RatesCase {
  std::string name;
  KesFlt alpha, beta;
  bool median;
  std::vector<KesFlt> rates;
};
class DiscreteGammaTest : public testing::TestWithParam<RatesCase> {};

TEST_P(DiscreteGammaTest, GivesTheRatesOfEquallyLikelyCategories) {
  const RatesCase& test = GetParam();
  std::vector<KesFlt> rates(test.rates.size());
  DiscreteGamma(rates, test.alpha, test.beta, test.median);
  EXPECT_THAT(rates, Pointwise(DoubleNear(3e-7), test.rates));
  EXPECT_NEAR(std::accumulate(rates.begin(), rates.end(), 0.0) / static_cast<KesFlt>(rates.size()),
              test.alpha / test.beta, 1e-12);
}
INSTANTIATE_TEST_SUITE_P(
    Rates, DiscreteGammaTest,
    testing::Values(
        RatesCase{"One", 2.0, 4.0, false, {0.5}}, RatesCase{"MedianOfOne", 2.0, 4.0, true, {0.5}},
        RatesCase{"Means", 0.5, 0.5, false, {0.0333877534, 0.251915918, 0.820268482, 2.89442785}},
        RatesCase{"SmallShape", 0.05, 0.05, false, {5e-13, 1.06169e-6, 0.00529932389, 3.99469961}},
        RatesCase{
            "LargeShape", 200, 200, false, {0.911604387, 0.975636045, 1.02150705, 1.09125252}},
        RatesCase{"OtherMean",
                  2.0,
                  4.0,
                  false,
                  {0.127482767, 0.274600627, 0.421323789, 0.615426671, 1.06116615}},
        RatesCase{"Medians", 0.5, 0.5, true, {0.0290777548, 0.280714537, 0.924773065, 2.76543464}},
        RatesCase{"MediansOfOtherMean", 2.0, 4.0, true, {0.194270143, 0.44600644, 0.859723417}}),
    [](const auto& test) { return test.param.name; });

struct CorrelationCase {
  std::string name;
  KesFlt rho;
  std::vector<KesFlt> firstRows;  // the others mirror them
};
class AutodGammaTest : public testing::TestWithParam<CorrelationCase> {};

TEST_P(AutodGammaTest, GivesTheTransitionsBetweenFourCategories) {
  std::vector<KesFlt> matrix(16);
  AutodGamma(matrix, GetParam().rho, 4);
  std::vector<KesFlt> expected = GetParam().firstRows;
  expected.insert(expected.end(), GetParam().firstRows.rbegin(), GetParam().firstRows.rend());
  EXPECT_THAT(matrix, Pointwise(DoubleNear(3e-6), expected));
}
INSTANTIATE_TEST_SUITE_P(
    Correlations, AutodGammaTest,
    testing::Values(CorrelationCase{"None", 0.0, std::vector<KesFlt>(8, 0.25)},
                    CorrelationCase{"Weak",
                                    0.3,
                                    {0.3804137, 0.27297327, 0.20964011, 0.13697293, 0.27297327,
                                     0.26761314, 0.24977349, 0.20964011}},
                    CorrelationCase{"Strong",
                                    0.9,
                                    {0.77218224, 0.20810642, 0.01944824, 0.0002631, 0.20810642,
                                     0.52447233, 0.24797301, 0.01944824}},
                    CorrelationCase{"StrongNegative",
                                    -0.8,
                                    {0.00621228, 0.06577906, 0.25167459, 0.67633407, 0.06577906,
                                     0.27189512, 0.41065122, 0.25167459}},
                    CorrelationCase{"Complete", 1.0, {1, 0, 0, 0, 0, 1, 0, 0}},
                    CorrelationCase{"CompleteNegative", -1.0, {0, 0, 0, 1, 0, 0, 1, 0}}),
    [](const auto& test) { return test.param.name; });

TEST(AutodGammaTest, RowsAreProbabilitiesForEveryCorrelationAndCount) {
  for (const int K : {2, 3, 10, 20}) {
    for (int percent = -100; percent <= 100; ++percent) {
      std::vector<KesFlt> matrix(K * K);
      AutodGamma(matrix, percent / 100.0, K);
      ASSERT_THAT(matrix, Each(testing::Ge(0.0))) << K << " categories, " << percent << "%";
      for (int i = 0; i < K; ++i) {
        ASSERT_NEAR(std::accumulate(matrix.begin() + i * K, matrix.begin() + (i + 1) * K, 0.0), 1.0,
                    1e-12);
      }
    }
  }
}

}  // namespace
}  // namespace kestrel

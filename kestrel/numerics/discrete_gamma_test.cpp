/*
 * Compares the matrix from AutodGamma with tabulated values for four categories, from complete
 * negative to complete positive correlation. A second test sweeps correlations and category counts
 * and asks just that rows be probabilities.
 */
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

struct CorrelationCase {
  std::string name;
  KesFlt rho;
  // Eight values, the first two of four rows.
  std::vector<KesFlt> firstRows;  // the others mirror them
};
class AutodGammaTest : public testing::TestWithParam<CorrelationCase> {};

TEST_P(AutodGammaTest, GivesTheTransitionsBetweenFourCategories) {
  std::vector<KesFlt> matrix(16);
  AutodGamma(matrix, GetParam().rho, 4);
  std::vector<KesFlt> expected = GetParam().firstRows;
  // Turning all categories around leaves the matrix unchanged: element (i, j) equals (3 - i, 3 -
  // j). The first eight values read backwards are therefore the last two rows.
  expected.insert(expected.end(), GetParam().firstRows.rbegin(), GetParam().firstRows.rend());
  EXPECT_THAT(matrix, Pointwise(DoubleNear(3e-6), expected));
}
// Without correlation each category follows with the probability 1/4. At 1 a category is followed
// by itself, at -1 by its mirror image.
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
    // Whole percents hit -1, 0 and 1 exactly, where small differences between shares could
    // otherwise round to negative probabilities.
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

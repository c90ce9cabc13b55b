/*
 * Checks PMat_Gamma against numbers got another way: the mean of PMat over many discrete rates,
 * plain PMat when there is one rate class, and the identity at length 0. The fixture simulates
 * data for the alphabet of the model code, and its tests change the model of that analysis in
 * place before they ask for a matrix. A last test spoils the decomposition in the model and
 * expects the run to end with a message.
 */
#include "sorrel/toolbox/models/gamma_transitions.hpp"

#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"
#include "sorrel/models/transition_matrices.hpp"
#include "sorrel/numerics/gamma_rates.hpp"
#include "sorrel/testing/simulated_data.hpp"

namespace sorrel {
namespace {

class GammaTransitionsTest : public testing::TestWithParam<Model_Code> {
 protected:
  // The order of these members counts: the reference and the cell count are taken from the
  // analysis, so it must be built first.
  Analysis analysis = MakeAnalysis(Simulate({.alphabet = AlphabetOf(GetParam())}), GetParam());
  Subst_Model& model = *analysis.options->model;
  const std::size_t cells = model.n_states * model.n_states;
};

TEST_P(GammaTransitionsTest, AverageOverTheRates) {
  constexpr int kClasses = 2000;
  model.alpha = 0.7;
  std::vector<double> shares(kClasses);
  std::vector<double> rates(kClasses);
  DiscreteGamma(shares, rates, model.alpha, model.alpha, false);
  std::vector<double> expected(cells);
  std::vector<double> matrix(cells);
  // The classes weigh the same, 1/2000, so the loop is a sum that stands for the integral over the
  // gamma distribution.
  for (const double rate : rates) {
    PMat(0.8 * rate, model, matrix);
    for (std::size_t i = 0; i < cells; ++i) expected[i] += matrix[i] / kClasses;
  }
  PMat_Gamma(0.8, model, matrix);
  for (std::size_t i = 0; i < cells; ++i) EXPECT_NEAR(matrix[i], expected[i], 1e-5);
}

TEST_P(GammaTransitionsTest, HaveOneRateForOneClass) {
  model.n_rate_classes = 1;
  model.alpha = 0.7;
  std::vector<double> expected(cells);
  std::vector<double> matrix(cells);
  PMat(0.8, model, expected);
  PMat_Gamma(0.8, model, matrix);
  // An alpha of 0.7 would move the result far from PMat if the class count were ignored.
  for (std::size_t i = 0; i < cells; ++i) EXPECT_NEAR(matrix[i], expected[i], 1e-4);

  PMat_Zero_Br_Len(model, expected);
  PMat_Gamma(0.0, model, matrix);
  for (std::size_t i = 0; i < cells; ++i) EXPECT_NEAR(matrix[i], expected[i], 1e-12);
}
INSTANTIATE_TEST_SUITE_P(Models, GammaTransitionsTest, testing::Values(kGTR, kLG));

TEST(PMatGammaTest, ReportsAMatrixThatIsNone) {
  Analysis analysis = MakeAnalysis(Simulate({}));
  Subst_Model& model = *analysis.options->model;
  // One changed entry is enough for the product of the eigenvectors no longer to give
  // probabilities.
  model.eigen.lvec[0] += 0.5;
  std::vector<double> matrix(16);
  testing::internal::CaptureStdout();
  EXPECT_THROW(PMat_Gamma(0.1, model, matrix), RunEnd);
  const std::string output = testing::internal::GetCapturedStdout();
  EXPECT_NE(output.find("\n. Pij\n"), std::string::npos);
  EXPECT_NE(output.find("\n. l=0.100000\n. Err in file gamma_transitions.cpp"), std::string::npos);
}

}  // namespace
}  // namespace sorrel

/*
 * Goes round in a circle: a known length gives transition probabilities, these give the pairs that
 * two sequences would show, and the distance from the pairs must be the length again. This is done
 * for one rate, for gamma rates and for equal frequencies, and a separate test covers tables that
 * have no distance.
 */
#include "sorrel/toolbox/models/spectral_distances.hpp"

#include <vector>

#include <gtest/gtest.h>

#include "sorrel/models/model_setup.hpp"
#include "sorrel/models/transition_matrices.hpp"
#include "sorrel/testing/simulated_data.hpp"
#include "sorrel/toolbox/models/gamma_transitions.hpp"

namespace sorrel {
namespace {

class SpectralDistancesTest : public testing::TestWithParam<double> {
 protected:
  // The pairs that two sequences show when their distance is the parameter.
  std::vector<double> PairsFrom(std::vector<double> transitions) {
    // Row i / 4 is the starting state, and its frequency turns probabilities into shares of all
    // pairs.
    for (int i = 0; i < 16; ++i) transitions[i] *= model->freqs[i / 4];
    return transitions;
  }
  void SetUp() override {
    analysis.options->model->gtr_rates_unscaled = {1.5, 4.0, 0.7, 1.1, 5.0, 0.9};
    // The new rates take effect in the transition matrices through this call, so it must come
    // after they are set.
    Set_Model_Parameters(*model);
  }
  Analysis analysis = MakeAnalysis(Simulate({}), kGTR);
  Subst_Model* model = analysis.options->model.get();
  std::vector<double> matrix = std::vector<double>(16);
};

TEST_P(SpectralDistancesTest, FindTheDistance) {
  PMat(GetParam(), *model, matrix);
  std::vector<double> pairs = PairsFrom(matrix);
  // A negative shape selects the plain logarithm.
  EXPECT_NEAR(GTR_Dist(pairs, -1.0, 4), GetParam(), 1e-9);

  model->alpha = 0.6;
  PMat_Gamma(GetParam(), *model, matrix);
  pairs = PairsFrom(matrix);
  EXPECT_NEAR(GTR_Dist(pairs, 0.6, 4), GetParam(), 1e-9);

  Subst_Model equal = *model;
  equal.freqs.assign(4, 0.25);
  // With a ratio of 1 and equal frequencies all changes are alike, and dividing by 4 weighs each
  // row by its frequency of 0.25.
  PMat_K80(GetParam(), 1.0, matrix);
  for (double& share : matrix) share /= 4.0;
  EXPECT_NEAR(General_Dist(matrix, equal), GetParam(), 1e-9);
}
INSTANTIATE_TEST_SUITE_P(Lengths, SpectralDistancesTest, testing::Values(0.0, 0.03, 0.5, 1.5));

TEST(GTRDistTest, IsMissingWithoutASpectrum) {
  std::vector<double> pairs(16);  // no site at all
  EXPECT_EQ(GTR_Dist(pairs, -1.0, 4), -1.0);
  Subst_Model model;
  model.freqs.assign(4, 0.25);
  pairs.assign(16, 0.0);
  // Every site differs: no distance is long enough.
  pairs[1] = pairs[4] = pairs[11] = pairs[14] = 0.25;
  // Divided by 0.25, the table swaps states 0 with 1 and 2 with 3. Its eigenvalues are 1 and -1,
  // and -1 has no logarithm.
  EXPECT_EQ(General_Dist(pairs, model), -1.0);
}

}  // namespace
}  // namespace sorrel

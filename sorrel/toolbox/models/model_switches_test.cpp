/*
 * Takes a model to its covarion states and back, checking sizes and frequencies on the way, and
 * compares a reset model with a new one.
 */
#include "sorrel/toolbox/models/model_switches.hpp"

#include <gtest/gtest.h>

namespace sorrel {
namespace {

TEST(ModelSwitchesTest, GoToTheCovarionStatesAndBack) {
  Subst_Model model;
  Make_Model_Complete(model);
  // Two hidden classes and four observable states make the 8 states expected below.
  model.m4mod = Covarion_Ext{2, 4, {0.5, 1.5}, 1.0, 1.0, {0.1, 0.2, 0.3, 0.4}, {0.25, 0.75}};
  Switch_From_Mod_To_M4mod(model);
  EXPECT_TRUE(model.covarion_on);
  EXPECT_EQ(model.n_states, 8);
  // State 3 is observable state 3 in class 0, 0.4 * 0.25; state 5 is state 1 in class 1, 0.2 *
  // 0.75.
  EXPECT_DOUBLE_EQ(model.freqs[3], 0.1);
  EXPECT_DOUBLE_EQ(model.freqs[5], 0.15);

  // Something must be there for the switch back to clear.
  model.decomposed = {1.0};
  Switch_From_M4mod_To_Mod(model);
  EXPECT_FALSE(model.covarion_on);
  EXPECT_EQ(model.n_states, 4);
  EXPECT_EQ(model.eigen.dim, 4);
  EXPECT_EQ(model.freqs, model.m4mod->obs_state_freqs);
  EXPECT_TRUE(model.decomposed.empty());
}

TEST(ResetModelParametersTest, PutsStartingValuesBack) {
  Subst_Model model;
  model.kappa = model.alpha = model.lambda = model.pinvar = 0.3;
  model.gtr_rates_unscaled[2] = 7.0;
  testing::internal::CaptureStdout();
  Reset_Model_Parameters(model);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "\n. Resetting model parameters... \n");
  // The defaults of the type serve as the expected values, so a change to them must be made in the
  // reset too.
  const Subst_Model fresh;
  EXPECT_EQ(model.kappa, fresh.kappa);
  EXPECT_EQ(model.alpha, fresh.alpha);
  EXPECT_EQ(model.lambda, fresh.lambda);
  EXPECT_EQ(model.pinvar, fresh.pinvar);
  EXPECT_EQ(model.gtr_rates_unscaled, fresh.gtr_rates_unscaled);
}

}  // namespace
}  // namespace sorrel

/*
 * Checks that Record_Model takes over parameters and frequencies but leaves the target's
 * optimisation settings alone, while Copy_Model takes everything.
 */
#include "sorrel/records/settings.hpp"

#include <gtest/gtest.h>

namespace sorrel {
namespace {

TEST(RecordModelTest, CopiesTheModelButNotWhatIsOptimised) {
  const std::unique_ptr<Run_Options> options = Make_Input();
  Subst_Model& model = *options->model;
  Make_Model_Complete(model);
  const std::unique_ptr<Subst_Model> copy = Copy_Model(model);

  model.kappa = 7.0;
  model.use_median = true;
  model.freqs = {0.1, 0.2, 0.3, 0.4};
  // Set after the copy was made, so the two models differ in this flag.
  model.optim.opt_freqs = true;
  Record_Model(model, *copy);
  EXPECT_EQ(copy->kappa, 7.0);
  EXPECT_TRUE(copy->use_median);
  EXPECT_EQ(copy->freqs, model.freqs);
  EXPECT_FALSE(copy->optim.opt_freqs);
  EXPECT_TRUE(Copy_Model(model)->optim.opt_freqs);
}

}  // namespace
}  // namespace sorrel

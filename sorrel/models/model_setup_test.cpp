/*
 * Checks how models are set up, together with the transition matrices computed from them. The
 * parameterised test compares two ways of computing the probabilities with a textbook matrix
 * exponential. The others start from a default model, vary its frequencies, code or parameters,
 * and look at what Init_Model and Set_Model_Parameters leave behind. Make_Model_Complete runs
 * first, then Init_Model, and a later parameter change takes effect through Set_Model_Parameters.
 */
#include "sorrel/models/model_setup.hpp"

#include <algorithm>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "sorrel/models/transition_matrices.hpp"
#include "sorrel/testing/textbook.hpp"

namespace sorrel {
namespace {

class ModelTest : public testing::TestWithParam<Model_Code> {
 protected:
  void SetUp() override {
    model.model_code = GetParam();
    // Relies on the amino-acid codes following the nucleotide ones in Model_Code.
    if (model.model_code > kLastNucleotideModel) {
      model.alphabet = kAminoAcids;
      model.n_states = 20;
    }
    model.optim.opt_kappa = false;
    model.kappa = 2.5;
    model.custom_string = "xyxxzx";
    model.gtr_rates_unscaled = {2.0, 5.0, 8.0, 4.0, 5.0, 2.0};
    Make_Model_Complete(model);
    data.base_freqs = {0.1, 0.2, 0.3, 0.4};
    Init_Model(data, model);
    if (model.model_code == kTN93) {
      // Changed after Init_Model, so what follows from it has to be brought up to date once more.
      model.lambda = 3.0;
      Set_Model_Parameters(model);
    }
  }
  Subst_Model model;
  Compressed_Align data;
};

TEST_P(ModelTest, HasTheTransitionProbabilitiesOfItsRateMatrix) {
  const int n = model.n_states;
  const Matrix q = TextbookRates(model);
  std::vector<double> p(n * n);
  std::vector<double> spectral(n * n);
  for (const double length : {1e-10, 1e-3, 0.2, 3.0, 100.0}) {
    const Matrix expected = TextbookExponential(q, length);
    PMat(length, model, p);
    // Called directly because PMat uses closed forms for the codes before kGTR; both ways must
    // agree with the textbook.
    PMat_Empirical(length, model, spectral);  // what the lengths are optimised with
    for (int i = 0; i < n; ++i) {
      for (int j = 0; j < n; ++j) {
        // Small probabilities have all their digits as well, wherever the rate isn't 0.
        const double tolerance = q[i][j] == 0.0 ? 1e-14 : 1e-8 * expected[i][j] + 1e-20;
        // The tolerance is relative where the rate isn't 0: an expected 1e-10 may be off by about
        // 1e-18.
        EXPECT_NEAR(p[i * n + j], expected[i][j], tolerance) << length << ' ' << i << ' ' << j;
        EXPECT_NEAR(spectral[i * n + j], expected[i][j], tolerance) << length;
      }
    }
  }
  // Below the shortest length that counts, the result is exactly the identity. i % (n + 1) is 0 on
  // the diagonal, for n = 4 at 0, 5, 10 and 15.
  PMat(5e-11, model, p);
  for (int i = 0; i < n * n; ++i) EXPECT_EQ(p[i], i % (n + 1) == 0 ? 1.0 : 0.0);
}
INSTANTIATE_TEST_SUITE_P(Codes, ModelTest,
                         testing::Values(kJC69, kK80, kF81, kHKY85, kF84, kTN93, kGTR, kCustom,
                                         kWAG, kDayhoff, kJTT, kBlosum62, kMtREV, kRtREV, kCpREV,
                                         kDCMut, kVT, kMtMam, kMtArt, kHIVw, kHIVb, kLG));

class ModelSetupTest : public testing::Test {
 protected:
  void SetUp() override { Make_Model_Complete(model); }
  Subst_Model model;
  Compressed_Align data;
};

TEST_F(ModelSetupTest, ChangesTheRevisionWithTheProbabilitiesOnly) {
  data.base_freqs = {0.1, 0.2, 0.3, 0.4};
  Init_Model(data, model);
  const auto changes = [this] {
    const std::uint64_t before = model.revision;
    Set_Model_Parameters(model);
    return model.revision != before;
  };
  // Init_Model has left the model up to date, so another pass without a change keeps the revision.
  EXPECT_FALSE(changes());
  model.pinvar = 0.3;
  EXPECT_FALSE(changes());
  model.kappa = 1.0;
  EXPECT_TRUE(changes());
  // PMat reads no alpha itself, yet a new alpha must count as a change.
  model.alpha = 0.3;
  EXPECT_TRUE(changes());
}

TEST_F(ModelSetupTest, RaisesARatioThatF84CannotHave) {
  data.base_freqs = {0.4, 0.1, 0.4, 0.1};
  model.model_code = kF84;
  model.optim.opt_kappa = false;
  model.kappa = 0.1;
  testing::internal::CaptureStdout();
  Init_Model(data, model);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              testing::EndsWith("  The ratio is now set to 0.380\n"));
  EXPECT_NEAR(model.lambda, 98.94, 0.01);
  data.base_freqs = {0.25, 0.25, 0.25, 0.25};  // other data can have it
  Init_Model(data, model);
  // The raised ratio must not have replaced the requested one.
  EXPECT_EQ(model.kappa, 0.1);
}

TEST_F(ModelSetupTest, KeepsEstimatedFrequenciesAwayFromZero) {
  data.base_freqs = {0.0, 0.0, 0.0, 1.0};
  model.optim.opt_freqs = true;
  Init_Model(data, model);
  // Three times 0.00999 and 0.970 make about 1, so raising the zeros has to lower the 1.
  EXPECT_NEAR(model.freqs[0], 0.00999, 1e-5);
  EXPECT_NEAR(model.freqs[3], 0.970, 1e-3);
}

TEST_F(ModelSetupTest, WorksWithoutSomeStates) {
  data.base_freqs = {0.0, 0.5, 0.0, 0.5};
  for (const Model_Code code : {kF81, kF84, kTN93, kGTR}) {
    model.model_code = code;
    Init_Model(data, model);
    std::vector<double> p(16);
    PMat(0.5, model, p);
    // A NaN, as from dividing by a group frequency of 0 in PMat_TN93, fails both comparisons.
    EXPECT_TRUE(std::ranges::all_of(p, [](double x) { return x > 0.0 && x < 1.0; })) << code;
    // Row 1, columns 1 and 3: starting from a state that occurs, next to nothing may go to the
    // absent ones.
    EXPECT_NEAR(p[5] + p[7], 1.0, 1e-6);
  }
}

TEST_F(ModelSetupTest, UsesTheUsersFrequenciesForACustomModel) {
  data.base_freqs = {0.1, 0.2, 0.3, 0.4};
  model.user_freqs = {0.4, 0.3, 0.2, 0.1};
  model.optim.user_freqs_given = true;
  Init_Model(data, model);
  EXPECT_DOUBLE_EQ(model.freqs[0], 0.1);
  // The flag alone isn't enough; the code decides whether the user's frequencies count.
  model.model_code = kCustom;
  Init_Model(data, model);
  EXPECT_DOUBLE_EQ(model.freqs[0], 0.4);
}

}  // namespace
}  // namespace sorrel

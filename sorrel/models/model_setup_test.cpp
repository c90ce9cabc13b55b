#include "sorrel/models/model_setup.hpp"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "sorrel/models/protein_tables.hpp"
#include "sorrel/models/transition_matrices.hpp"

namespace sorrel {
namespace {

using Matrix = std::vector<std::vector<double>>;

Matrix Product(const Matrix& a, const Matrix& b) {
  Matrix product(a.size(), std::vector<double>(a.size()));
  for (std::size_t i = 0; i < a.size(); ++i) {
    for (std::size_t j = 0; j < a.size(); ++j) {
      for (std::size_t k = 0; k < a.size(); ++k) product[i][j] += a[i][k] * b[k][j];
    }
  }
  return product;
}

// exp(Q t) from the power series, after halving t until it is small.
Matrix Exponential(Matrix q, double t) {
  constexpr int kHalvings = 20;
  const std::size_t n = q.size();
  for (auto& row : q) {
    for (double& rate : row) rate *= t / std::pow(2.0, kHalvings);
  }
  Matrix sum(n, std::vector<double>(n));  // the exponential minus the identity
  Matrix term = q;
  for (int k = 2; k < 8; ++k) {
    for (std::size_t i = 0; i < n * n; ++i) sum[i / n][i % n] += term[i / n][i % n];
    term = Product(term, q);
    for (std::size_t i = 0; i < n * n; ++i) term[i / n][i % n] /= k;
  }
  for (int k = 0; k < kHalvings; ++k) {
    const Matrix square = Product(sum, sum);
    for (std::size_t i = 0; i < n * n; ++i) {
      sum[i / n][i % n] = 2.0 * sum[i / n][i % n] + square[i / n][i % n];
    }
  }
  for (std::size_t i = 0; i < n; ++i) sum[i][i] += 1.0;
  return sum;
}

// The rate matrix with a mean rate of 1 for exchangeabilities and frequencies.
Matrix RateMatrix(const Matrix& exchangeabilities, const std::vector<double>& pi) {
  const std::size_t n = pi.size();
  Matrix q(n, std::vector<double>(n));
  double mean = 0.0;
  for (std::size_t i = 0; i < n; ++i) {
    for (std::size_t j = 0; j < n; ++j) {
      if (i == j) continue;
      q[i][j] = exchangeabilities[i][j] * pi[j];
      q[i][i] -= q[i][j];
    }
    mean -= pi[i] * q[i][i];
  }
  for (auto& row : q) {
    for (double& rate : row) rate /= mean;
  }
  return q;
}

struct ModelCase {
  std::string name;
  Model_Code code;
  // AC AG AT CG CT GT for the frequencies and parameters of the test
  std::vector<double> exchangeabilities;
};
class ModelTest : public testing::TestWithParam<ModelCase> {
 protected:
  void SetUp() override {
    model.model_code = GetParam().code;
    if (model.model_code > kLastNucleotideModel) {
      model.alphabet = kAminoAcids;
      model.n_states = 20;
    }
    model.optim.opt_kappa = false;
    model.kappa = 2.5;
    Make_Model_Complete(model);
    data.base_freqs = {0.1, 0.2, 0.3, 0.4};
    if (model.model_code == kCustom) {
      model.custom_string = "xyxxzx";
      model.gtr_rates_unscaled = {2.0, 5.0, 8.0, 0.0, 0.0, 0.0};
    }
    if (model.model_code == kGTR) model.gtr_rates_unscaled = {1.0, 2.0, 3.0, 4.0, 5.0, 2.0};
    Init_Model(data, model);
    if (model.model_code == kTN93) {
      model.lambda = 3.0;
      Set_Model_Parameters(model);
    }
  }

  Matrix Exchangeabilities() const {
    const int n = model.n_states;
    Matrix matrix(n, std::vector<double>(n));
    std::vector<double> flat(n * n);
    if (n == 20) {
      std::vector<double> pi(20);
      Init_Qmat(model.model_code, flat, pi);
    }
    int k = 0;
    for (int i = 0; i < n; ++i) {
      for (int j = i + 1; j < n; ++j) {
        matrix[i][j] = matrix[j][i] = n == 20 ? flat[i * n + j] : GetParam().exchangeabilities[k++];
      }
    }
    return matrix;
  }

  Subst_Model model;
  Compressed_Align data;
};

TEST_P(ModelTest, HasTheTransitionProbabilitiesOfItsRateMatrix) {
  const int n = model.n_states;
  const Matrix q = RateMatrix(Exchangeabilities(), model.freqs);
  std::vector<double> p(n * n);
  std::vector<double> spectral(n * n);
  for (const double length : {1e-10, 1e-3, 0.2, 3.0, 100.0}) {
    const Matrix expected = Exponential(q, length);
    PMat(length, model, p);
    PMat_Empirical(length, model, spectral);  // what the lengths are optimised with
    for (int i = 0; i < n; ++i) {
      for (int j = 0; j < n; ++j) {
        // Small probabilities have all their digits as well, wherever the rate isn't 0.
        const double tolerance = q[i][j] == 0.0 ? 1e-14 : 1e-8 * expected[i][j] + 1e-20;
        EXPECT_NEAR(p[i * n + j], expected[i][j], tolerance) << length << ' ' << i << ' ' << j;
        EXPECT_NEAR(spectral[i * n + j], expected[i][j], tolerance) << length;
      }
    }
  }
  PMat(5e-11, model, p);
  for (int i = 0; i < n * n; ++i) EXPECT_EQ(p[i], i % (n + 1) == 0 ? 1.0 : 0.0);
}

// With pR = 0.4 and pY = 0.6, F84 at a ratio of 2.5 has lambda = 0.56 / 0.44.
INSTANTIATE_TEST_SUITE_P(
    Models, ModelTest,
    testing::Values(ModelCase{"JC69", kJC69, {1, 1, 1, 1, 1, 1}},
                    ModelCase{"K80", kK80, {1, 2.5, 1, 1, 2.5, 1}},
                    ModelCase{"F81", kF81, {1, 1, 1, 1, 1, 1}},
                    ModelCase{"HKY85", kHKY85, {1, 2.5, 1, 1, 2.5, 1}},
                    ModelCase{"F84", kF84, {1, 2.8, 1, 1, 2.2, 1}},
                    ModelCase{"TN93", kTN93, {1, 3.75, 1, 1, 1.25, 1}},
                    ModelCase{"GTR", kGTR, {1, 2, 3, 4, 5, 2}},
                    ModelCase{"custom", kCustom, {2, 5, 2, 2, 8, 2}}, ModelCase{"WAG", kWAG, {}},
                    ModelCase{"Dayhoff", kDayhoff, {}}, ModelCase{"JTT", kJTT, {}},
                    ModelCase{"Blosum62", kBlosum62, {}}, ModelCase{"MtREV", kMtREV, {}},
                    ModelCase{"RtREV", kRtREV, {}}, ModelCase{"CpREV", kCpREV, {}},
                    ModelCase{"DCMut", kDCMut, {}}, ModelCase{"VT", kVT, {}},
                    ModelCase{"MtMam", kMtMam, {}}, ModelCase{"MtArt", kMtArt, {}},
                    ModelCase{"HIVw", kHIVw, {}}, ModelCase{"HIVb", kHIVb, {}},
                    ModelCase{"LG", kLG, {}}),
    [](const auto& test) { return test.param.name; });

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
  EXPECT_FALSE(changes());
  model.pinvar = 0.3;
  EXPECT_FALSE(changes());
  model.kappa = 1.0;
  EXPECT_TRUE(changes());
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
}

TEST_F(ModelSetupTest, KeepsEstimatedFrequenciesAwayFromZero) {
  data.base_freqs = {0.0, 0.0, 0.0, 1.0};
  model.optim.opt_freqs = true;
  Init_Model(data, model);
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
    EXPECT_TRUE(std::ranges::all_of(p, [](double x) { return x > 0.0 && x < 1.0; })) << code;
    EXPECT_NEAR(p[5] + p[7], 1.0, 1e-6);
  }
}

TEST_F(ModelSetupTest, UsesTheUsersFrequenciesForACustomModel) {
  data.base_freqs = {0.1, 0.2, 0.3, 0.4};
  model.user_freqs = {0.4, 0.3, 0.2, 0.1};
  model.optim.user_freqs_given = true;
  Init_Model(data, model);
  EXPECT_DOUBLE_EQ(model.freqs[0], 0.1);
  model.model_code = kCustom;
  Init_Model(data, model);
  EXPECT_DOUBLE_EQ(model.freqs[0], 0.4);
}

}  // namespace
}  // namespace sorrel

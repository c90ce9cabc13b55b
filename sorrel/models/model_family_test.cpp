/*
 * Checks that a simpler model keeps its transition matrix when it is continued as a richer one,
 * and that the full member's estimates survive the way back into the user's model. Starting at the
 * full shape, the test walks through all shapes reachable by ContainedIn and gives each contained
 * member extreme estimates before it is extended.
 */
#include "sorrel/models/model_family.hpp"

#include <algorithm>
#include <cmath>
#include <vector>

#include <gtest/gtest.h>

#include "sorrel/models/model_setup.hpp"
#include "sorrel/models/transition_matrices.hpp"
#include "sorrel/testing/simulated_data.hpp"

namespace sorrel {
namespace {

std::vector<double> MatrixOf(Subst_Model& model) {
  std::vector<double> matrix(16);
  // Besides preparing the matrix, this settles the lambda of an F84 model, which Extend and
  // TakeOver read afterwards.
  Set_Model_Parameters(model);
  PMat(0.3, model, matrix);
  return matrix;
}

// A member with estimates far from 1, some at the ends of their ranges.
Subst_Model SomeMember(const ModelFamily& family, const ModelShape& shape) {
  Subst_Model member = family.Simplest(shape);
  if (member.optim.opt_rates) member.gtr_rates_unscaled = {100.0, 0.001, 30.0, 0.2, 7.0, 1.0};
  if (member.optim.opt_kappa) member.kappa = 5.0;
  if (member.optim.opt_freqs) member.freqs_unscaled = {100.0, 0.5, 40.0, 7.0};
  return member;
}

class ModelFamilyTest : public testing::TestWithParam<Model_Code> {};

TEST_P(ModelFamilyTest, ContinuesContainedModelsWithoutLoss) {
  Analysis analysis = MakeAnalysis(Simulate({}), GetParam(), 4, 0.2);
  Subst_Model& full = *analysis.options->model;
  full.optim.opt_pinvar = true;
  // K80 has equal frequencies by definition, so there is nothing to estimate.
  full.optim.opt_freqs = GetParam() != kK80;
  const ModelFamily family(full, *analysis.data);

  std::vector<ModelShape> shapes{family.Full()};
  for (std::size_t i = 0; i < shapes.size(); ++i) {
    // A copy, because the push_back below may move the elements of `shapes`. The loop goes by
    // index for the same reason.
    const ModelShape shape = shapes[i];
    for (const ModelShape& contained : family.ContainedIn(shape)) {
      Subst_Model member = SomeMember(family, contained);
      const std::vector<double> matrix = MatrixOf(member);
      Subst_Model extended = family.Extend(member, shape);
      const std::vector<double> same = MatrixOf(extended);
      for (int k = 0; k < 16; ++k) {
        ASSERT_NEAR(same[k], matrix[k], 1e-9) << contained.rates << " in " << shape.rates;
      }
      // A gamma shape that was only just added must leave the rate of the slowest class near 1.
      EXPECT_TRUE(contained.alpha || std::abs(extended.gamma_rates.front() - 1.0) < 0.01);
      EXPECT_TRUE(contained.pinvar || extended.pinvar < 1e-7);
      if (std::ranges::find(shapes, contained) == shapes.end()) shapes.push_back(contained);
    }
  }
  EXPECT_GE(shapes.size(), 8U);

  Subst_Model fitted = SomeMember(family, family.Full());
  const std::vector<double> matrix = MatrixOf(fitted);
  family.TakeOver(fitted, full);
  const std::vector<double> same = MatrixOf(full);
  for (int k = 0; k < 16; ++k) EXPECT_NEAR(same[k], matrix[k], 1e-9);
}
INSTANTIATE_TEST_SUITE_P(Codes, ModelFamilyTest, testing::Values(kK80, kF84, kTN93, kGTR));

}  // namespace
}  // namespace sorrel

/*
 * Checks both matrices against independent calculations. The inverse from Hessian is multiplied by
 * second derivatives found from full likelihood passes, which must give the identity. The
 * resampled covariances are compared with the negated inverse on a small tree with many sites,
 * where the two should nearly agree.
 */
#include "sorrel/toolbox/search/length_uncertainty.hpp"

#include <cmath>

#include <gtest/gtest.h>

#include "sorrel/base/random.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/parameter_optimisation.hpp"
#include "sorrel/testing/simulated_data.hpp"
#include "sorrel/toolbox/numerics/small_matrices.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {
namespace {

TEST(HessianTest, IsTheInverseOfTheSecondDerivatives) {
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 6, .sites = 500}));
  const auto tree = RandomTreeFor(analysis);
  const std::vector<double> lengths = BranchLengths(*tree);
  const std::vector<double> inverse = Hessian(*tree);
  EXPECT_EQ(BranchLengths(*tree), lengths);

  // The derivatives by four evaluations of the whole tree for each pair.
  constexpr int kEdges = 9;
  // Six taxa give 2 * 6 - 3 = 9 edges.
  constexpr double kStep = 1e-4;
  std::vector<double> derivatives(kEdges * kEdges);
  for (int j = 0; j < kEdges; ++j) {
    for (int k = 0; k < kEdges; ++k) {
      for (const int first : {1, -1}) {
        for (const int second : {1, -1}) {
          tree->edges[j].len += first * kStep;
          tree->edges[k].len += second * kStep;
          // The product of the signs weights the four evaluations. For j == k the steps add up to
          // 2h, 0, 0 and -2h, which is still a second difference, now with step 2h.
          derivatives[j * kEdges + k] += first * second * Return_Lk(*tree) / (4 * kStep * kStep);
          Restore_Br_Len(lengths, *tree);
        }
      }
    }
  }
  const std::vector<double> product =
      Matrix_Mult(inverse, derivatives, kEdges, kEdges, kEdges, kEdges);
  for (int i = 0; i < kEdges * kEdges; ++i) {
    EXPECT_NEAR(product[i], i % (kEdges + 1) == 0 ? 1.0 : 0.0, 1e-3);
  }
}

TEST(CovarianceMatrixTest, AgreesWithTheHessianForManySites) {
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 3, .sites = 2000}), kJC69, 1);
  const auto tree = TreeFor(analysis, "(taxon0:0.1,taxon1:0.1,taxon2:0.1)");
  const std::vector<int> weights = analysis.data->wght;
  // The inverse is the negative of the covariances only at the maximum, so the lengths are fitted
  // first.
  Round_Optimize(*tree, 100);
  const std::vector<double> inverse = Hessian(*tree);
  SeedRandom(3);
  testing::internal::CaptureStdout();
  const std::vector<double> covariances = Covariance_Matrix(*tree);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), std::string(1000, '.'));
  EXPECT_EQ(analysis.data->wght, weights);
  for (int i = 0; i < 9; ++i) {
    // Cells 0, 4 and 8 are the diagonal, so i = 5 uses cells 4 and 8. Both are negative at a
    // maximum, and their product has a real root. Dividing by it compares correlations, whatever
    // the scale of the lengths.
    const double size = std::sqrt(inverse[i / 3 * 4] * inverse[i % 3 * 4]);
    EXPECT_NEAR(covariances[i] / size, -inverse[i] / size, 0.15);
  }
}

}  // namespace
}  // namespace sorrel

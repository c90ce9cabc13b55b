/*
 * Checks the distance searches against the library's own estimates and against a matrix whose
 * missing entry is known.
 */
#include "sorrel/toolbox/search/distance_searches.hpp"

#include <algorithm>

#include <gtest/gtest.h>

#include "sorrel/likelihood/pair_likelihood.hpp"
#include "sorrel/testing/simulated_data.hpp"

namespace sorrel {
namespace {

TEST(OptimizeDistTest, FindsTheDistanceOfTwoSequences) {
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 3, .sites = 400, .length = 0.3}), kHKY85, 1);
  Subst_Model& model = *analysis.options->model;
  const double expected = ML_Dist(*analysis.data, model)->dist[0][1];
  // Zero takes the branch with its own starting points, and the other two starts lie at very
  // different distances.
  for (const double start : {0.0, 0.01, 1.5}) {
    EXPECT_NEAR(Optimize_Dist(model, start, *analysis.data), expected, 2e-3) << start;
  }

  std::vector<double> pairs(16);
  // Every fifth cell is on the diagonal of the 4 x 4 table. Four times 0.2 plus twelve times 0.2 /
  // 12 makes 1.
  for (int i = 0; i < 16; ++i) pairs[i] = i % 5 == 0 ? 0.2 : 0.2 / 12;
  const Bracket bracket = Dist_F_Brak(0.01, 0.02, pairs, model);
  double best = 0.1;
  Opt_Dist_F(best, pairs, model);
  // A bracket may run in either direction, so its ends are put in order first.
  EXPECT_LT(std::min(bracket.a, bracket.c), best);
  EXPECT_GT(std::max(bracket.a, bracket.c), best);
}

// Distances between the tips of a tree determine the one that is missing.
TEST(OptMissingDistTest, FindsTheDistanceThatFitsTheOthers) {
  const std::vector<std::vector<double>> dist{{0, 0.3, 0.6, 0.7, 0.9},
                                              {0.3, 0, 0.7, 0.8, 1.0},
                                              {0.6, 0.7, 0, 0.5, 0.7},
                                              {0.7, 0.8, 0.5, 0, 0.8},
                                              {0.9, 1.0, 0.7, 0.8, 0}};
  const auto matrix = Make_Mat(5);
  matrix->dist = dist;
  // A negative distance marks the pair as missing. The others imply it: 0.7 + 0.7 - 0.8 = 0.6,
  // from the pairs (0, 3), (2, 4) and (3, 4).
  matrix->dist[2][0] = matrix->dist[0][2] = -1.0;
  testing::internal::CaptureStdout();
  EXPECT_NEAR(Opt_Missing_Dist(0, 2, *matrix), 0.0, 1e-6);
  EXPECT_EQ(testing::internal::GetCapturedStdout().find("ax="), 0U);
  // The misfit is flat around its minimum, so the distance is held to a looser tolerance than the
  // misfit.
  EXPECT_NEAR(matrix->dist[0][2], 0.6, 1e-3);
}

}  // namespace
}  // namespace sorrel

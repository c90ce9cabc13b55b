/*
 * Compares the distances with values worked out from the formulas, and the estimate of a missing
 * one with the path length on a known tree. The sequences go through Compact_Seq first, as the
 * distance functions work on patterns.
 */
#include "sorrel/alignment/pairwise_distances.hpp"

#include <cmath>
#include <string>

#include <gtest/gtest.h>

#include "sorrel/alignment/site_patterns.hpp"

namespace sorrel {
namespace {

// All rows can have one name, since Compact_Seq copies the names without looking them up.
std::unique_ptr<Compressed_Align> Compress(const std::vector<std::string>& rows) {
  const std::unique_ptr<Run_Options> options = Make_Input();
  options->quiet = true;
  std::vector<Seq_Record> sequences;
  for (const std::string& row : rows) sequences.push_back({"taxon", row, {}});
  return Compact_Seq(sequences, *options);
}

TEST(PairwiseDistancesTest, FollowTheirFormulas) {
  // 2 transitions and 1 transversion in 20 sites; the third taxon shares none with the others.
  const auto data =
      Compress({"AAAACCCCGGGGTTTTACGTX", "GAAATCCCGGGGTTTTCCGTX", "XXXXXXXXXXXXXXXXXXXXA"});
  const auto jukesCantor = JC69_Dist(*data, Subst_Model());
  EXPECT_NEAR(jukesCantor->dist[1][0], -0.75 * std::log(1.0 - 4.0 / 3.0 * 0.15), 1e-12);
  EXPECT_EQ(jukesCantor->dist[0][2], 2.0);

  // With so large a shape the gamma formula comes close to the one with logarithms, within the
  // tolerance below.
  const auto kimura = K80_dist(*data, 1e6);
  EXPECT_NEAR(kimura->dist[0][1], -0.5 * std::log(1.0 - 0.2 - 0.05) - 0.25 * std::log(1.0 - 0.1),
              1e-6);
  EXPECT_EQ(kimura->dist[2][1], -1.0);
}

// Path lengths on the tree ((0:1,1:2):1,(2:1,3:3):1,4:2).
TEST(PairwiseDistancesTest, FillAMissingOneFromTheOthers) {
  const auto matrix = Make_Mat(5);
  matrix->dist = {
      {0, 3, 4, 6, 4}, {3, 0, 5, 7, 5}, {4, 5, 0, 4, 4}, {6, 7, 4, 0, 6}, {4, 5, 4, 6, 0}};
  EXPECT_NEAR(Least_Square_Missing_Dist_XY(0, 3, 6.0, *matrix), 0.0, 1e-12);
  EXPECT_GT(Least_Square_Missing_Dist_XY(0, 3, 8.0, *matrix), 1.0);
  matrix->dist[0][3] = matrix->dist[3][0] = -1.0;
  // The intervals for taxa 0 and 3 start at 2 or 4 and all end at 6, so no mean lies below a next
  // start and the first upper end, 6, is taken.
  Fill_Missing_Dist(*matrix);
  EXPECT_NEAR(matrix->dist[0][3], 6.0, 1.0);
  EXPECT_EQ(matrix->dist[0][3], matrix->dist[3][0]);
}

}  // namespace
}  // namespace sorrel

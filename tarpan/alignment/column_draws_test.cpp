/*
 * Draws many replicates from one seed and checks the sum of each partition and the mean of each
 * pattern.
 */
#include "tarpan/alignment/column_draws.hpp"

#include <gtest/gtest.h>

namespace tarpan {
namespace {

TEST(ColumnDrawsTest, KeepTheColumnsOfEachPartitionAndTheirShares) {
  const std::vector<int> weights = {1, 5, 2, 30, 0, 10}, partitions = {0, 0, 0, 1, 1, 1};
  std::vector<double> means(weights.size());
  std::int64_t seed = 12345;
  constexpr int kReplicates = 20000;
  for (int replicate = 0; replicate < kReplicates; ++replicate) {
    const std::vector<int> drawn = DrawColumns(weights, partitions, seed);
    ASSERT_EQ(drawn[0] + drawn[1] + drawn[2], 8);
    ASSERT_EQ(drawn[3] + drawn[5], 40);
    for (std::size_t i = 0; i < drawn.size(); ++i) means[i] += 1.0 * drawn[i] / kReplicates;
  }
  // For weight 30 of 40 the mean over 20000 replicates has a standard deviation of about 0.02, so
  // 0.1 leaves ample room.
  for (std::size_t i = 0; i < weights.size(); ++i) EXPECT_NEAR(means[i], weights[i], 0.1) << i;
}

}  // namespace
}  // namespace tarpan

#include "tarpan/run/replicate_rows.hpp"

#include <gmock/gmock.h>

namespace tarpan {
namespace {

// What all threads take at the same time, as long as there is something: the replicates of each
// round.
std::vector<std::vector<int>> RunRounds(int replicates, int threads) {
  ReplicateRows rows(replicates, threads);
  std::vector<std::vector<int>> rounds;
  while (true) {
    std::vector<int> taken, round;
    for (int thread = 0; thread < threads; ++thread) {
      const std::optional<ReplicateRows::Place> place = rows.Take();
      if (!place) break;
      taken.push_back(place->row);
      round.push_back(place->replicate);
    }
    if (round.empty()) return rounds;
    for (const int row : taken) rows.Finish(row);
    rounds.push_back(round);
  }
}

TEST(ReplicateRowsTest, OneThreadTakesThemInTheirOrder) {
  int next = 0;
  for (const std::vector<int>& round : RunRounds(23, 1)) EXPECT_EQ(round, std::vector{next++});
  EXPECT_EQ(next, 23);
}

TEST(ReplicateRowsTest, ThreadsHaveWorkToTheEnd) {
  EXPECT_EQ(RunRounds(100, 8).size(), 13);
  EXPECT_EQ(RunRounds(1'000, 8).size(), 125);
  EXPECT_EQ(RunRounds(100, 16).size(), 10);  // no more than a row takes
}

TEST(ReplicateRowsTest, TheFirstTreesComeFirst) {
  const std::vector<std::vector<int>> rounds = RunRounds(1'000, 8);
  for (int round = 0; round < 100; ++round) {
    for (const int replicate : rounds[round]) EXPECT_LT(replicate, 80 * (round / 10 + 1));
  }
}

}  // namespace
}  // namespace tarpan

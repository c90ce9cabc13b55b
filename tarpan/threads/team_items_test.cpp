/*
 * Checks on real threads that items run once, that idle threads move to teams still at work, and
 * that a failure stops the handing out of items.
 */
#include "tarpan/threads/team_items.hpp"

#include <stdexcept>
#include <vector>

#include <gmock/gmock.h>

#include "tarpan/threads/worker_threads.hpp"

namespace tarpan {
namespace {

using testing::Each;

TEST(TeamItemsTest, RunsEachItemOnce) {
  WorkerThreads threads(4);
  for (const int teams : {1, 2, 4}) {
    std::vector<int> done(500, 0);
    RunItemsInTeams(threads, {teams, 4}, 500, [&](JobTeam& team, int teamNumber, int item) {
      ASSERT_LT(teamNumber, teams);
      ++done[item];
      // The team grows only in this call, so the number of threads read next holds for the whole
      // job.
      team.TakeInThreads();
      std::vector<int> parts(team.Threads(), 0);
      team.Run([&](int thread) { ++parts[thread]; });
      ASSERT_THAT(parts, Each(1));
    });
    EXPECT_THAT(done, Each(1));
  }
}

TEST(TeamItemsTest, FreeThreadsJoinTheTeamsThatStillWork) {
  WorkerThreads threads(5);
  // At most three of the five threads get an item. The others, and the leaders of items 0 and 1
  // once done, can fill the last team.
  RunItemsInTeams(threads, {5, 4}, 3, [&](JobTeam& team, int /*teamNumber*/, int item) {
    // The last one ends when it has as much help as it may.
    while (item == 2 && team.Threads() < 4) team.TakeInThreads();
  });
}

TEST(TeamItemsTest, NothingBeginsAfterAFailure) {
  WorkerThreads threads(2);
  std::atomic<int> begun = 0;
  const TeamItem fail = [&](JobTeam& /*team*/, int /*teamNumber*/, int /*item*/) {
    ++begun;
    throw std::runtime_error("full");
  };
  EXPECT_THROW(RunItemsInTeams(threads, {2, 2}, 100, fail), std::runtime_error);
  // Each of the two threads can have begun one item before it sees the failure.
  EXPECT_LE(begun, 2);
}

}  // namespace
}  // namespace tarpan

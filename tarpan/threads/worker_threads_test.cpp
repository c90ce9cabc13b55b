/*
 * Drives a team of real threads through jobs, items and exceptions. Plain counters suffice, since
 * each part writes its own element and Run returns only after all parts are done.
 */
#include "tarpan/threads/worker_threads.hpp"

#include <chrono>
#include <stdexcept>
#include <string>

#include <gmock/gmock.h>

namespace tarpan {
namespace {

using testing::Each;

TEST(WorkerThreadsTest, EveryThreadDoesEveryJobOnceBeforeRunReturns) {
  WorkerThreads threads(5);
  std::vector<int> jobs(5, 0);
  // Most jobs follow at once on the one before, which tests the watching; the one after the pause
  // tests the waking.
  for (int job = 1; job <= 20'000; ++job) {
    threads.Run([&](int thread) { ++jobs[thread]; });
    ASSERT_THAT(jobs, Each(job));
    // Long enough for the others to fall asleep.
    if (job % 10'000 == 0) std::this_thread::sleep_for(std::chrono::milliseconds(50));
  }
}

TEST(WorkerThreadsTest, ItemsAreHandedOutOnceLowestFirst) {
  WorkerThreads threads(3);
  std::vector<int> done(1'000, 0);
  std::vector<int> last(3, -1);
  threads.RunItems(1'000, [&](int thread, int item) {
    // All threads draw from one rising counter, so the items of each thread rise too, though with
    // gaps.
    EXPECT_LT(last[thread], item);
    last[thread] = item;
    ++done[item];
  });
  EXPECT_THAT(done, Each(1));
  threads.RunItems(0, [](int, int) { ADD_FAILURE(); });
}

TEST(WorkerThreadsTest, WhatAJobThrowsComesOutWhenAllAreDone) {
  WorkerThreads threads(4);
  std::vector<int> jobs(4, 0);
  std::string message;
  try {
    threads.Run([&](int thread) {
      ++jobs[thread];
      if (thread >= 2) throw std::runtime_error(std::to_string(thread));
    });
  } catch (const std::runtime_error& error) {
    message = error.what();
  }
  // Threads 2 and 3 both throw, and the lower one wins whichever was first in time.
  EXPECT_EQ(message, "2");
  EXPECT_THAT(jobs, Each(1));
  threads.Run([&](int thread) { ++jobs[thread]; });  // the next job is as good as ever
  EXPECT_THAT(jobs, Each(2));
}

}  // namespace
}  // namespace tarpan

#pragma once

#include <atomic>
#include <cstdint>
#include <exception>
#include <vector>

#include "common/aligned_vector.hpp"
#include "tarpan/threads/job_runner.hpp"

namespace tarpan {

// Threads that wait for the jobs of one of them, the leader. A job comes every few microseconds
// during a search, so they watch for the next one for a while before they go to sleep.
class JobTeam : public JobRunner {
 public:
  // `threads` count from the start, even before they have joined. Both numbers include the leader.
  JobTeam(int threads, int mostThreads);

  int Threads() const override { return threads_; }
  void Run(const Job& job) override;
  void RunItems(int count, const Item& item) override;
  bool TakeInThreads() override;

  // For any other thread, at any time: works for the leader until the team is closed. At most as
  // many may join as there is room for.
  void Join();
  // The leader has no more jobs. All others have to be back from Join before the team is destroyed.
  void Close();

 private:
  // What a thread does of the jobs. Rounds count the jobs.
  struct alignas(common::kCacheLineBytes) Member {
    std::atomic<std::uint32_t> begunRound = 0, finishedRound = 0;
    std::exception_ptr error;
  };

  void DoPart(int thread, std::uint32_t round);
  void DoPartsOfOthers(std::uint32_t round);
  void StartRound();

  std::vector<Member> members_;  // threads 1 and up
  std::atomic<int> threads_;     // of them, those that have a part in the jobs, and the leader
  std::atomic<int> joined_ = 1;
  const Job* job_ = nullptr;  // of this round
  std::atomic<bool> isClosed_ = false;
  // Raised with every job. On a line of its own, because all threads watch it.
  alignas(common::kCacheLineBytes) std::atomic<std::uint32_t> round_ = 0;
};

}  // namespace tarpan

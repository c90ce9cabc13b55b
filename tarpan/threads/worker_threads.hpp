#pragma once

#include <atomic>
#include <cstdint>
#include <exception>
#include <memory>
#include <thread>
#include <vector>

#include "common/aligned_vector.hpp"
#include "tarpan/threads/job_runner.hpp"

namespace tarpan {

// The calling thread and others that wait for its jobs. A job comes every few microseconds during a
// search, so they watch for the next one for a while before they go to sleep.
class WorkerThreads : public JobRunner {
 public:
  // `threads` counts the calling one. std::system_error when the system refuses one.
  explicit WorkerThreads(int threads);
  ~WorkerThreads() override;

  int Threads() const override { return static_cast<int>(workers_.size()) + 1; }
  void Run(const Job& job) override;
  void RunItems(int count, const Item& item) override;

 private:
  // A thread and its part of the jobs. Rounds count the jobs.
  struct alignas(common::kCacheLineBytes) Worker {
    std::atomic<std::uint32_t> begunRound = 0, finishedRound = 0;
    std::exception_ptr error;
    std::thread thread;
  };

  void Work(std::size_t own);
  void DoPart(std::size_t index, std::uint32_t round);
  void DoPartsOfOthers(std::uint32_t round);
  void StartRound();
  void End();

  std::vector<Worker> workers_;  // threads 1 and up
  const Job* job_ = nullptr;     // of this round
  std::atomic<bool> isEnding_ = false;
  // Raised with every job. On a line of its own, because all threads watch it.
  alignas(common::kCacheLineBytes) std::atomic<std::uint32_t> round_ = 0;
};

// Starts that many threads, the calling one included, and says so on the screen. Ends the run when
// the system refuses one.
std::unique_ptr<JobRunner> startPthreads(int numberOfThreads);

}  // namespace tarpan

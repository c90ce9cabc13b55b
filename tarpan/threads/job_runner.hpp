#pragma once

#include <functional>

namespace tarpan {

// Runs work on all threads of the program. The thread that calls is thread 0 and works as well. A
// job must not run another job. What it throws comes out here when all threads are done: the
// exception of the lowest thread that has one.
class JobRunner {
 public:
  using Job = std::function<void(int thread)>;
  using Item = std::function<void(int thread, int item)>;

  JobRunner() = default;
  JobRunner(const JobRunner&) = delete;
  JobRunner& operator=(const JobRunner&) = delete;
  virtual ~JobRunner() = default;

  virtual int Threads() const = 0;
  // job(thread) once for every thread, 0 on the calling one. Back when all are done. When a thread
  // is late, one that has finished does its part as well.
  virtual void Run(const Job& job) = 0;
  // item(thread, i) once for every i below `count`, the lowest first, on whichever thread is free.
  virtual void RunItems(int count, const Item& item) = 0;
  // Between two jobs: lets threads in that have become free for them. Returns whether `Threads` is
  // another number now.
  virtual bool TakeInThreads() { return false; }
};

// The calling thread alone: jobs are plain calls.
class OneThread : public JobRunner {
 public:
  int Threads() const override { return 1; }
  void Run(const Job& job) override;
  void RunItems(int count, const Item& item) override;
};

}  // namespace tarpan

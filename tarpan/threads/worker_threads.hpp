#pragma once

#include <memory>
#include <thread>
#include <vector>

#include "tarpan/threads/job_team.hpp"

namespace tarpan {

// The calling thread and others that are started for its jobs.
class WorkerThreads : public JobTeam {
 public:
  // `threads` counts the calling one. std::system_error when the system refuses one.
  explicit WorkerThreads(int threads);
  ~WorkerThreads() override;

 private:
  void End();

  std::vector<std::thread> others_;
};

// Starts that many threads, the calling one included, and says so on the screen. Ends the run when
// the system refuses one.
std::unique_ptr<JobRunner> startPthreads(int numberOfThreads);

}  // namespace tarpan

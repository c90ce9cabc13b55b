/*
 * Starts the threads of a team and joins them again at its end. Each one stays in Join until End
 * closes the team, which has to come before the join or that would wait forever.
 */
#include "tarpan/threads/worker_threads.hpp"

#include <cstdio>
#include <system_error>

#include "tarpan/base/run_end.hpp"

namespace tarpan {

WorkerThreads::WorkerThreads(int threads) : JobTeam(threads, threads) {
  try {
    for (int i = 1; i < threads; ++i) others_.emplace_back([this] { Join(); });
  } catch (const std::system_error&) {
    // The destructor doesn't run when the constructor throws, and destroying a std::thread that is
    // still joinable would terminate the program.
    End();
    throw;
  }
}

WorkerThreads::~WorkerThreads() { End(); }

void WorkerThreads::End() {
  Close();
  for (std::thread& thread : others_) thread.join();
}

std::unique_ptr<JobRunner> startPthreads(int numberOfThreads) try {
  std::printf("\nThis is the Tarpan Master Pthread\n");
  auto threads = std::make_unique<WorkerThreads>(numberOfThreads);
  for (int i = 1; i < numberOfThreads; ++i) {
    std::printf("\nThis is Tarpan Worker Pthread Number: %d\n", i);
  }
  return threads;
} catch (const std::system_error& error) {
  Refuse("ERROR; return code from pthread_create() is %d\n", error.code().value());
}

}  // namespace tarpan

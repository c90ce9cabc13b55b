#include "tarpan/threads/worker_threads.hpp"

#include <cassert>
#include <cstdio>
#include <system_error>

#include "tarpan/base/run_end.hpp"

namespace tarpan {
namespace {

// About a microsecond without a pause, then some tens of them that let others run in between. That
// is longer than the calling thread mostly needs between two jobs. Who still waits then sleeps: on
// a busy machine a thread that wakes gets its turn sooner than one that was running all the time.
inline constexpr int kPolls = 2'000;
inline constexpr int kYields = 100;

// Waits without giving up the processor at first, then lets others run in between.
template <class Condition>
void Watch(int yields, const Condition& isMet) {
  for (int poll = 0; poll < kPolls; ++poll) {
    if (isMet()) return;
  }
  for (int yield = 0; yield != yields && !isMet(); ++yield) std::this_thread::yield();
}

}  // namespace

WorkerThreads::WorkerThreads(int threads) : workers_(static_cast<std::size_t>(threads) - 1) {
  try {
    for (int i = 1; i < threads; ++i) {
      Worker& worker = workers_[i - 1];
      worker.thread = std::thread([this, i, &worker] { Work(i, worker); });
    }
  } catch (const std::system_error&) {
    End();
    throw;
  }
}

WorkerThreads::~WorkerThreads() { End(); }

void WorkerThreads::End() {
  Post(nullptr);
  for (Worker& worker : workers_) {
    if (worker.thread.joinable()) worker.thread.join();
  }
}

void WorkerThreads::Post(const Job* job) {
  job_ = job;
  round_.fetch_add(1, std::memory_order_release);
  round_.notify_all();
}

void WorkerThreads::Work(int thread, Worker& worker) {
  std::uint32_t round = 0;
  while (true) {
    Watch(kYields, [&] { return round_.load(std::memory_order_acquire) != round; });
    round_.wait(round, std::memory_order_acquire);
    ++round;
    if (job_ == nullptr) return;
    try {
      (*job_)(thread);
    } catch (...) {
      worker.error = std::current_exception();
    }
    worker.finishedRound.store(round, std::memory_order_release);
  }
}

void WorkerThreads::Run(const Job& job) {
  assert(job_ == nullptr);  // a job can't run another one
  Post(&job);
  std::exception_ptr error;
  try {
    job(0);
  } catch (...) {
    error = std::current_exception();
  }
  const std::uint32_t round = round_.load(std::memory_order_relaxed);
  for (Worker& worker : workers_) {
    Watch(-1, [&] { return worker.finishedRound.load(std::memory_order_acquire) == round; });
    if (!error) error = worker.error;
    worker.error = nullptr;
  }
  job_ = nullptr;
  if (error) std::rethrow_exception(error);
}

void WorkerThreads::RunItems(int count, const Item& item) {
  std::atomic<int> next = 0;
  Run([&](int thread) {
    for (int i = next++; i < count; i = next++) item(thread, i);
  });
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

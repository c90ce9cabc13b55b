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
    for (std::size_t i = 0; i < workers_.size(); ++i) {
      workers_[i].thread = std::thread([this, i] { Work(i); });
    }
  } catch (const std::system_error&) {
    End();
    throw;
  }
}

WorkerThreads::~WorkerThreads() { End(); }

void WorkerThreads::End() {
  isEnding_ = true;
  StartRound();
  for (Worker& worker : workers_) {
    if (worker.thread.joinable()) worker.thread.join();
  }
}

void WorkerThreads::StartRound() {
  round_.fetch_add(1, std::memory_order_release);
  round_.notify_all();
}

void WorkerThreads::Work(std::size_t own) {
  std::uint32_t round = 0;
  while (true) {
    Watch(kYields, [&] { return round_.load(std::memory_order_acquire) != round; });
    round_.wait(round, std::memory_order_acquire);
    round = round_.load(std::memory_order_acquire);
    if (isEnding_) return;
    DoPart(own, round);
    DoPartsOfOthers(round);
  }
}

// Does a thread's part of the job, unless it was begun already. Who comes too late for the whole
// round finds that as well.
void WorkerThreads::DoPart(std::size_t index, std::uint32_t round) {
  Worker& worker = workers_[index];
  std::uint32_t before = round - 1;
  if (worker.begunRound.load(std::memory_order_relaxed) != before ||
      !worker.begunRound.compare_exchange_strong(before, round)) {
    return;
  }
  try {
    (*job_)(static_cast<int>(index) + 1);
  } catch (...) {
    worker.error = std::current_exception();
  }
  worker.finishedRound.store(round, std::memory_order_release);
}

// On a busy machine some threads have to wait for a processor: nobody waits for them.
void WorkerThreads::DoPartsOfOthers(std::uint32_t round) {
  for (std::size_t i = 0; i < workers_.size(); ++i) DoPart(i, round);
}

void WorkerThreads::Run(const Job& job) {
  assert(job_ == nullptr);  // a job can't run another one
  job_ = &job;
  StartRound();
  std::exception_ptr error;
  try {
    job(0);
  } catch (...) {
    error = std::current_exception();
  }
  const std::uint32_t round = round_.load(std::memory_order_relaxed);
  DoPartsOfOthers(round);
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

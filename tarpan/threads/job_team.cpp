#include "tarpan/threads/job_team.hpp"

#include <cassert>
#include <thread>

namespace tarpan {
namespace {

// About a microsecond without a pause, then some tens of them that let others run in between. That
// is longer than the leader mostly needs between two jobs. Who still waits then sleeps: on a busy
// machine a thread that wakes gets its turn sooner than one that was running all the time.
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

JobTeam::JobTeam(int threads, int mostThreads)
    : members_(static_cast<std::size_t>(mostThreads) - 1), threads_(threads) {}

void JobTeam::Close() {
  isClosed_ = true;
  StartRound();
}

void JobTeam::StartRound() {
  round_.fetch_add(1, std::memory_order_release);
  round_.notify_all();
}

void JobTeam::Join() {
  const int own = joined_++;
  while (true) {
    const std::uint32_t round = round_.load(std::memory_order_acquire);
    if (isClosed_) return;
    if (own < threads_) DoPart(own, round);
    DoPartsOfOthers(round);
    Watch(kYields, [&] { return round_.load(std::memory_order_acquire) != round; });
    round_.wait(round, std::memory_order_acquire);
  }
}

// Between two jobs nobody looks at what changes here.
bool JobTeam::TakeInThreads() {
  const int joined = joined_;
  if (joined <= threads_) return false;
  const std::uint32_t round = round_.load(std::memory_order_relaxed);
  for (int thread = threads_; thread < joined; ++thread) {
    members_[thread - 1].begunRound = members_[thread - 1].finishedRound = round;
  }
  threads_ = joined;
  return true;
}

// Does a thread's part of the job, unless it was begun already. Who comes too late for the whole
// round finds that as well.
void JobTeam::DoPart(int thread, std::uint32_t round) {
  Member& member = members_[thread - 1];
  std::uint32_t before = round - 1;
  if (member.begunRound.load(std::memory_order_relaxed) != before ||
      !member.begunRound.compare_exchange_strong(before, round)) {
    return;
  }
  try {
    (*job_)(thread);
  } catch (...) {
    member.error = std::current_exception();
  }
  member.finishedRound.store(round, std::memory_order_release);
}

// On a busy machine some threads have to wait for a processor: nobody waits for them.
void JobTeam::DoPartsOfOthers(std::uint32_t round) {
  for (int thread = 1; thread < threads_; ++thread) DoPart(thread, round);
}

void JobTeam::Run(const Job& job) {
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
  for (int thread = 1; thread < threads_; ++thread) {
    Member& member = members_[thread - 1];
    Watch(-1, [&] { return member.finishedRound.load(std::memory_order_acquire) == round; });
    if (!error) error = member.error;
    member.error = nullptr;
  }
  job_ = nullptr;
  if (error) std::rethrow_exception(error);
}

void JobTeam::RunItems(int count, const Item& item) {
  std::atomic<int> next = 0;
  Run([&](int thread) {
    for (int i = next++; i < count; i = next++) item(thread, i);
  });
}

}  // namespace tarpan

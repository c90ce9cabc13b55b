/*
 * Shares long items among teams of threads. Every thread first tries to lead a team and draws
 * items from a common counter; when none are left, it closes its team and helps others until no
 * open team has room. The mutex guards the list of teams and their thread counts, while the item
 * counter is atomic.
 */
#include "tarpan/threads/team_items.hpp"

#include <atomic>
#include <deque>
#include <mutex>

namespace tarpan {
namespace {

class TeamItems {
 public:
  TeamItems(const TeamLimits& most, int count, const TeamItem& item)
      : most_(most), count_(count), item_(item) {}

  // The part of one thread.
  void Work() {
    LeadTeam();
    while (JobTeam* const team = ChooseTeam()) team->Join();
  }

 private:
  struct Team {
    explicit Team(int mostThreads) : jobs(1, mostThreads) {}
    JobTeam jobs;
    int threads = 1;  // 0 once it is closed
  };

  void LeadTeam();
  void WorkOnItems(JobTeam& jobs, int number);
  JobTeam* ChooseTeam();

  const TeamLimits most_;
  const int count_;
  const TeamItem& item_;
  std::atomic<int> next_ = 0;
  std::mutex mutex_;
  std::deque<Team> teams_;
};

void TeamItems::LeadTeam() {
  std::unique_lock lock(mutex_);
  const int number = static_cast<int>(teams_.size());
  // Without an item left, a new team would have nothing to do.
  if (number == most_.teams || next_ >= count_) return;
  // A deque keeps this reference valid while other threads append their teams.
  Team& own = teams_.emplace_back(most_.threads);
  lock.unlock();
  std::exception_ptr error;
  try {
    for (int i = next_++; i < count_; i = next_++) item_(own.jobs, number, i);
  } catch (...) {
    // Other leaders finish the item they have, but their next draw is no longer below the count.
    next_ = count_;
    error = std::current_exception();
  }
  lock.lock();
  // Marked closed under the lock, so nobody chooses this team afterwards. Who chose it just before
  // finds it closed in Join and returns.
  own.threads = 0;
  own.jobs.Close();
  if (error) std::rethrow_exception(error);
}

// The smallest one, for a thread that has no item, or none when all are full or closed.
JobTeam* TeamItems::ChooseTeam() {
  const std::lock_guard lock(mutex_);
  Team* smallest = nullptr;
  for (Team& team : teams_) {
    if (team.threads == 0 || team.threads == most_.threads) continue;
    if (smallest == nullptr || team.threads < smallest->threads) smallest = &team;
  }
  if (smallest == nullptr) return nullptr;
  // Counted before the thread has joined, so that others choosing meanwhile can't overfill the
  // team.
  ++smallest->threads;
  return &smallest->jobs;
}

}  // namespace

void RunItemsInTeams(JobRunner& threads, const TeamLimits& most, int count, const TeamItem& item) {
  TeamItems items(most, count, item);
  threads.Run([&](int /*thread*/) { items.Work(); });
}

}  // namespace tarpan

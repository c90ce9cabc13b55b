#pragma once

#include <functional>

#include "tarpan/threads/job_team.hpp"

namespace tarpan {

// An item of long work that has jobs of its own, for the threads of `team`. Teams count from 0, and
// each works on one item at a time.
using TeamItem = std::function<void(JobTeam& team, int teamNumber, int item)>;

struct TeamLimits {
  int teams;
  int threads;  // of each team
};

// Runs every item below `count` once, the lowest first. Each thread leads a team, as far as there
// may be so many. Those that have no item join the smallest team, which takes them in whenever its
// work allows it. Once an item has thrown, no other one begins.
void RunItemsInTeams(JobRunner& threads, const TeamLimits& most, int count, const TeamItem& item);

}  // namespace tarpan

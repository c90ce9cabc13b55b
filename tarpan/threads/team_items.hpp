#pragma once

#include <functional>

#include "tarpan/threads/job_team.hpp"

namespace tarpan {

// An item of long work that has jobs of its own, for the threads of `team`. Teams count from 0, and
// each works on one item at a time.
using TeamItem = std::function<void(JobTeam& team, int teamNumber, int item)>;

// Runs every item below `count` once, the lowest first. Each thread leads a team, up to
// `mostTeams` of them. Those that have no item join the smallest team, which takes them in whenever
// its work allows it. Once an item has thrown, no other one begins.
void RunItemsInTeams(JobRunner& threads, int mostTeams, int count, const TeamItem& item);

}  // namespace tarpan

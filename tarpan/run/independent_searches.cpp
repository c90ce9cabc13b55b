#include "tarpan/run/independent_searches.hpp"

#include <algorithm>
#include <memory>
#include <vector>

#include "tarpan/threads/team_items.hpp"

namespace tarpan {
namespace {

// Numbers in the vector of a node.
double LengthOfVector(const treeInstance& tr) {
  const int rates = tr.rateHetModel == CAT ? 1 : kGammaCategories;
  double length = 0.0;
  for (const partitionInfo& partition : tr.partitionData) {
    length += static_cast<double>(partition.Width()) * partition.states * rates;
  }
  return length;
}

// There must be memory for the trees, and so much work for each thread of a team that it is worth
// the time in which they wait for each other.
TeamLimits LimitTeams(const treeInstance& tr) {
  constexpr double kMostBytes = 4e9;
  constexpr double kLeastNumbers = 2'000;  // of a vector
  const double length = std::max(LengthOfVector(tr), 1.0);
  const auto limit = [&](double most) {
    return static_cast<int>(std::clamp<double>(most, 1.0, tr.threads.Threads()));
  };
  return {.teams = limit(kMostBytes / (length * tr.mxtips * sizeof(double))),
          .threads = limit(length / kLeastNumbers)};
}

void RunOnCopies(treeInstance& tr, const TeamLimits& most, int count,
                 const IndependentSearch& search) {
  tr.shares.clear();  // makes room
  std::vector<std::unique_ptr<treeInstance>> copies(most.teams);
  RunItemsInTeams(tr.threads, most, count, [&](JobTeam& team, int teamNumber, int number) {
    std::unique_ptr<treeInstance>& own = copies[teamNumber];
    if (!own) {
      own = std::make_unique<treeInstance>(CopyTree(tr, team));
      threadFixModelIndices(*own);
    }
    ListInnerNodes(*own);
    search(*own, number);
  });
  copies.clear();
  threadFixModelIndices(tr);
}

}  // namespace

void RunIndependentSearches(treeInstance& tr, int count, bool areSilent,
                            const IndependentSearch& search) {
  const TeamLimits most = LimitTeams(tr);
  if (areSilent && most.teams > 1) {
    RunOnCopies(tr, most, count, search);
    return;
  }
  for (int number = 0; number < count; ++number) {
    ListInnerNodes(tr);
    search(tr, number);
  }
}

}  // namespace tarpan

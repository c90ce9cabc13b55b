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

// The tree of one team.
struct Workplace {
  Workplace(const treeInstance& from, const analysisDef& settings, JobTeam& team)
      : tr(CopyTree(from, team)), adef(settings) {
    threadFixModelIndices(tr);
  }
  treeInstance tr;
  analysisDef adef;
};

void RunOnCopies(treeInstance& tr, const analysisDef& adef, const TeamLimits& most, int count,
                 const IndependentSearch& search) {
  const analysisDef settings = adef;  // a search may change the caller's
  tr.shares.clear();                  // makes room
  std::vector<std::unique_ptr<Workplace>> workplaces(most.teams);
  RunItemsInTeams(tr.threads, most, count, [&](JobTeam& team, int teamNumber, int number) {
    std::unique_ptr<Workplace>& own = workplaces[teamNumber];
    if (!own) own = std::make_unique<Workplace>(tr, settings, team);
    ListInnerNodes(own->tr);
    search(own->tr, own->adef, number);
  });
  workplaces.clear();
  threadFixModelIndices(tr);
}

}  // namespace

void RunIndependentSearches(treeInstance& tr, analysisDef adef, int count, bool areSilent,
                            const IndependentSearch& search) {
  const TeamLimits most = LimitTeams(tr);
  if (areSilent && most.teams > 1) {
    RunOnCopies(tr, adef, most, count, search);
    return;
  }
  for (int number = 0; number < count; ++number) {
    ListInnerNodes(tr);
    search(tr, adef, number);
  }
}

}  // namespace tarpan

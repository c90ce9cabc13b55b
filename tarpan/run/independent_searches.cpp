#include "tarpan/run/independent_searches.hpp"

#include <algorithm>
#include <memory>
#include <vector>

#include "tarpan/threads/team_items.hpp"

namespace tarpan {
namespace {

// What the vectors of a whole tree take.
double BytesOfVectors(const treeInstance& tr) {
  const int rates = tr.rateHetModel == CAT ? 1 : kGammaCategories;
  double numbers = 0.0;
  for (const partitionInfo& partition : tr.partitionData) {
    numbers += static_cast<double>(partition.Width()) * partition.states * rates;
  }
  return numbers * tr.mxtips * sizeof(double);
}

// How many trees there is room for.
int CountCopies(const treeInstance& tr) {
  constexpr double kMostBytes = 4e9;
  const double fitting = kMostBytes / std::max(BytesOfVectors(tr), 1.0);
  return static_cast<int>(std::min<double>(tr.threads.Threads(), fitting));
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

void RunOnCopies(treeInstance& tr, const analysisDef& adef, int copies, int count,
                 const IndependentSearch& search) {
  const analysisDef settings = adef;  // a search may change the caller's
  tr.shares.clear();                  // makes room
  std::vector<std::unique_ptr<Workplace>> workplaces(copies);
  RunItemsInTeams(tr.threads, copies, count, [&](JobTeam& team, int teamNumber, int number) {
    std::unique_ptr<Workplace>& own = workplaces[teamNumber];
    if (!own) own = std::make_unique<Workplace>(tr, settings, team);
    search(own->tr, own->adef, number);
  });
  workplaces.clear();
  threadFixModelIndices(tr);
}

}  // namespace

void RunIndependentSearches(treeInstance& tr, analysisDef adef, int count, bool areSilent,
                            const IndependentSearch& search) {
  const int copies = areSilent ? std::min(CountCopies(tr), count) : 1;
  if (copies > 1) {
    RunOnCopies(tr, adef, copies, count, search);
    return;
  }
  for (int number = 0; number < count; ++number) search(tr, adef, number);
}

}  // namespace tarpan

#include "tarpan/run/independent_searches.hpp"

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <memory>
#include <vector>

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

bool PaysToCopy(const treeInstance& tr) {
  constexpr double kMostBytes = 4e9;
  const int threads = tr.threads.Threads();
  return threads > 1 && BytesOfVectors(tr) * threads < kMostBytes;
}

// The tree of one thread.
struct Workplace {
  Workplace(const treeInstance& from, const analysisDef& settings)
      : tr(CopyTree(from, thread)), adef(settings) {
    threadFixModelIndices(tr);
  }
  OneThread thread;
  treeInstance tr;
  analysisDef adef;
};

void RunOnCopies(treeInstance& tr, const analysisDef& adef, int count,
                 const IndependentSearch& search) {
  const analysisDef settings = adef;  // a search may change the caller's
  tr.shares.clear();                  // makes room
  std::vector<std::unique_ptr<Workplace>> workplaces(tr.threads.Threads());
  std::atomic<bool> hasFailed = false;
  tr.threads.RunItems(count, [&](int thread, int number) {
    if (hasFailed) return;
    try {
      std::unique_ptr<Workplace>& own = workplaces[thread];
      if (!own) own = std::make_unique<Workplace>(tr, settings);
      search(own->tr, own->adef, number);
    } catch (...) {
      hasFailed = true;
      throw;
    }
  });
  workplaces.clear();
  threadFixModelIndices(tr);
}

}  // namespace

void RunIndependentSearches(treeInstance& tr, analysisDef adef, int count, bool areSilent,
                            const IndependentSearch& search) {
  if (areSilent && PaysToCopy(tr)) {
    RunOnCopies(tr, adef, count, search);
    return;
  }
  for (int number = 0; number < count; ++number) search(tr, adef, number);
}

}  // namespace tarpan

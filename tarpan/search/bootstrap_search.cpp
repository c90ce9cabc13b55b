#include "tarpan/search/bootstrap_search.hpp"

#include "tarpan/base/random.hpp"
#include "tarpan/search/spr_sweep.hpp"

namespace tarpan {
namespace {

// Sweeps that each begin with the best tree so far.
class SweepSeries {
 public:
  SweepSeries(treeInstance& tr, analysisDef& adef, int candidates)
      : tr_(tr), adef_(adef), candidates_(candidates) {
    saveBestTree(best_, tr);
  }

  sprState& State() { return state_; }

  int ChooseDistance() {
    const int distance = determineRearrangementSetting(tr_, state_, adef_, best_);
    saveBestTree(best_, tr_);
    return distance;
  }

  // Returns whether the sweep has found a better tree.
  bool Run(int lo, int hi) {
    FitBestTree(tr_, best_);
    const double previous = tr_.likelihood;
    treeOptimizeRapid(tr_, state_, lo, hi, adef_, candidates_);
    return AdoptCandidates(tr_, candidates_, previous, best_);
  }

  void TakeBest() { recallBestTree(best_, 1, tr_); }

 private:
  treeInstance& tr_;
  analysisDef& adef_;
  sprState state_;
  bestTreeList best_{1};
  bestTreeList candidates_;
};

}  // namespace

void computeBOOTRAPID(treeInstance& tr, analysisDef& adef, std::int64_t& seed) {
  adef.bestRearrangement = static_cast<int>(randum(seed) * 11.0 + 5.0);
  SweepSeries sweeps(tr, adef, 5);
  sweeps.State().Thorough = true;
  sweeps.State().halveCutoff = true;
  if (sweeps.Run(1, adef.bestRearrangement)) sweeps.Run(1, adef.bestRearrangement);
  sweeps.TakeBest();
}

void optimizeRAPID(treeInstance& tr, analysisDef& adef) {
  SweepSeries sweeps(tr, adef, 20);
  adef.bestRearrangement = sweeps.ChooseDistance();
  while (sweeps.Run(1, adef.bestRearrangement)) {
  }
  sweeps.TakeBest();
}

void thoroughOptimization(treeInstance& tr, analysisDef& adef) {
  const int step = adef.rearrangementStep;
  SweepSeries sweeps(tr, adef, 20);
  sweeps.State().Thorough = true;
  for (int hi = step; hi <= adef.maxRearrangement;) {
    hi = sweeps.Run(hi - step + 1, hi) ? step : hi + step;
  }
  sweeps.TakeBest();
}

}  // namespace tarpan

#pragma once

#include "tarpan/search/candidate_fits.hpp"
#include "tarpan/search/nni.hpp"
#include "tarpan/search/search_effort.hpp"
#include "tarpan/search/spr_sweep.hpp"

namespace tarpan {

// Sweeps that each begin with the best tree so far.
class SweepSeries {
 public:
  // Begins with the tree in `tr`. Keeps so many candidates of each sweep.
  SweepSeries(treeInstance& tr, const analysisDef& adef, int candidates)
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

  // The same for interchanges of neighbours.
  bool Interchange() { return tarpan::Interchange(tr_, best_); }

  const bestTreeList::Entry& Best() const { return best_.entries.front(); }
  void TakeBest() { recallBestTree(best_, 1, tr_); }

 private:
  treeInstance& tr_;
  const analysisDef& adef_;
  sprState state_;
  bestTreeList best_{1};
  bestTreeList candidates_;
};

}  // namespace tarpan

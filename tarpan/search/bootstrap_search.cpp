/*
 * Each search sets up a series of sweeps, repeats them by its own rule and finally takes over the
 * best tree that the series has found.
 */
#include "tarpan/search/bootstrap_search.hpp"

#include "tarpan/base/random.hpp"
#include "tarpan/search/search_effort.hpp"
#include "tarpan/search/sweep_series.hpp"

namespace tarpan {

int computeBOOTRAPID(treeInstance& tr, const analysisDef& adef, std::int64_t& seed) {
  // A draw of 0.5 gives 10.5 and so 10; draws from 0 up to just below 1 give 5 to 15.
  const int farthest = static_cast<int>(randum(seed) * 11.0 + 5.0);
  SweepSeries sweeps(tr, adef, 5);
  sweeps.State().Thorough = true;
  sweeps.State().halveCutoff = true;
  if (sweeps.Run(1, farthest)) sweeps.Run(1, farthest);
  sweeps.TakeBest();
  return farthest;
}

void optimizeRAPID(treeInstance& tr, const analysisDef& adef) {
  SweepSeries sweeps(tr, adef, 20);
  const int farthest = sweeps.ChooseDistance();
  if (ChooseEffort(tr).interchangesFirst) sweeps.Interchange();
  while (sweeps.Run(1, farthest)) {
  }
  sweeps.TakeBest();
}

void thoroughOptimization(treeInstance& tr, const analysisDef& adef) {
  const int step = adef.rearrangementStep;
  SweepSeries sweeps(tr, adef, 20);
  sweeps.State().Thorough = true;
  // With a step of 5 the ranges are 1 to 5, then 6 to 10; any improvement leads back to 1 to 5.
  // Interchanges are tried only after the nearest range has failed.
  for (int hi = step; hi <= adef.maxRearrangement;) {
    const bool improved = sweeps.Run(hi - step + 1, hi) || (hi == step && sweeps.Interchange());
    hi = improved ? step : hi + step;
  }
  sweeps.TakeBest();
}

}  // namespace tarpan

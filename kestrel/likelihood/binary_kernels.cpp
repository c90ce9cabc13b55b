/*
 * Computes restriction sites, which have two states: the node updates are the shared templates
 * with their sizes fixed at compile time, and the likelihood is corrected for patterns that could
 * not have been recorded.
 */
#include "kestrel/likelihood/binary_kernels.hpp"

#include <cmath>

#include "kestrel/likelihood/combine.hpp"
#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {

SIMD_CLONES void CondLikeDown_Bin(const NodeUpdate& update, BlockRange blocks) {
  CombineNeighbours<2, 8>(update, blocks);
}

SIMD_CLONES void CondLikeRoot_Bin(const NodeUpdate& update, BlockRange blocks) {
  CombineAtRoot<2, 8>(update, blocks);
}

KesFlt Likelihood_Res(const SiteTask& task) {
  SumSites(task);
  const KesFlt observed = ObservedShare(task);
  // Written as a negation so that a NaN, which fails every comparison, ends up here too.
  if (!(observed >= kLikeEpsilon)) {
    return HasNoLikelihood(
        task.info.division,
        "WARNING: p(Observed) < LIKE_EPSILON - for division %d p(Observed) = %1.30lf\n",
        task.info.division, observed);
  }
  const KesFlt lnL = SumLnLikelihoods(task, task.info.numDummyChars, 0);
  // Each character's likelihood is divided by the observable share: a share of 0.5 and 10
  // characters add 10 * 0.693 = 6.93. The mark for a failed sum is passed on as it is, because
  // subtracting from it would hide it from the caller.
  return lnL == kNoLikelihood ? lnL : lnL - std::log(observed) * task.info.numDivChars;
}

}  // namespace kestrel

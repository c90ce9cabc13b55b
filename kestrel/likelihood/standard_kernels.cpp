/*
 * Likelihood functions for standard characters: updates of nodes go to the binary kernels for two
 * states and to the general ones otherwise, and the final sum is corrected for patterns that the
 * coding excludes.
 */
#include "kestrel/likelihood/standard_kernels.hpp"

#include <algorithm>
#include <cmath>

#include "kestrel/likelihood/binary_kernels.hpp"
#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/likelihood/general_kernels.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {

void CondLikeDown_Std(const NodeUpdate& update, BlockRange blocks) {
  (update.shape.states == 2 ? CondLikeDown_Bin : CondLikeDown_Gen)(update, blocks);
}

void CondLikeRoot_Std(const NodeUpdate& update, BlockRange blocks) {
  (update.shape.states == 2 ? CondLikeRoot_Bin : CondLikeRoot_Gen)(update, blocks);
}

KesFlt Likelihood_Std(const SiteTask& task) {
  SumSites(task);
  // The floor keeps the logarithm below finite.
  const KesFlt observed = std::max(ObservedShare(task), kLikeEpsilon);
  const KesFlt lnL = SumLnLikelihoods(task, task.info.numDummyChars, 1);
  // Each character's likelihood is divided by the observed share: with a share of 0.9, ten
  // characters add 1.05 to lnL.
  return lnL == kNoLikelihood ? lnL : lnL - std::log(observed) * task.info.numDivChars;
}

}  // namespace kestrel

/*
 * Sums ln likelihoods over the engines of all divisions and tells each engine how a try ended.
 */
#include "kestrel/likelihood/log_likelihood.hpp"

#include <algorithm>

#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {

KesFlt LogLike(const ChainState& state, int weightRow) {
  KesFlt lnL = 0.0;
  if (!chainParams.runWithData) return lnL;
  for (const auto& engine : divisionEngines) lnL += engine->LogLike(state, weightRow);
  return std::max(lnL, kNoLikelihood);  // also when several divisions have none
}

// A KernelEngine updates no node here, so LogLike must have computed this state before.
KesFlt LogLikeWithWeights(const ChainState& state, int weightRow) {
  KesFlt lnL = 0.0;
  if (!chainParams.runWithData) return lnL;
  for (const auto& engine : divisionEngines) lnL += engine->WithWeights(state, weightRow);
  // Two divisions without a likelihood add up to twice kNoLikelihood; the maximum lifts that back
  // to the value callers compare with.
  return std::max(lnL, kNoLikelihood);
}

void AcceptLikelihoods() {
  for (const auto& engine : divisionEngines) engine->EndTry(YES);
}

void ResetFlips() {
  for (const auto& engine : divisionEngines) engine->EndTry(NO);
}

}  // namespace kestrel

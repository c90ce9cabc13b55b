#include "kestrel/likelihood/log_likelihood.hpp"

#include <algorithm>

#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {

KesFlt LogLike(int chain) {
  KesFlt lnL = 0.0;
  if (!chainParams.runWithData) return lnL;
  for (const auto& engine : divisionEngines) lnL += engine->LogLike(chain);
  return std::max(lnL, kNoLikelihood);  // also when several divisions have none
}

KesFlt LogLikeWithWeights(int chain, int weightRow) {
  KesFlt lnL = 0.0;
  if (!chainParams.runWithData) return lnL;
  for (const auto& engine : divisionEngines) lnL += engine->WithWeights(chain, weightRow);
  return std::max(lnL, kNoLikelihood);
}

void AcceptLikelihoods(int chain) {
  for (const auto& engine : divisionEngines) engine->EndTry(chain, YES);
}

void ResetFlips(int chain) {
  for (const auto& engine : divisionEngines) engine->EndTry(chain, NO);
}

}  // namespace kestrel

#include "kestrel/mcmc/impossible_states.hpp"

#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

// [run][division] 1 where the cold chain, on whatever process, has no likelihood.
std::vector<int> FindImpossible(int numDivisions) {
  std::vector<int> isImpossible(chainParams.numRuns * numDivisions);
  for (int slot = 0; slot < chainStates.numLocalChains; ++slot) {
    const int id = chainStates.chainId[slot];
    if (id % chainParams.numChains != 0) continue;
    for (const auto& engine : divisionEngines) {
      if (engine->LastLnL(slot) != kNoLikelihood) continue;
      for (const int division : engine->Divisions()) {
        isImpossible[id / chainParams.numChains * numDivisions + division] = 1;
      }
    }
  }
  SumToAll(isImpossible);
  return isImpossible;
}

}  // namespace

Status CheckLikelihoods(const ActiveRun& run) {
  // Without the data, any state is possible.
  if (!chainParams.runWithData || run.powerSS == 0.0) return NO_ERROR;
  const int numDivisions = characters.numCurrentDivisions;
  const std::vector<int> isImpossible = FindImpossible(numDivisions);
  Status status = NO_ERROR;
  for (int i = 0; i < std::ssize(isImpossible); ++i) {
    if (isImpossible[i] == 0) continue;
    status = Refuse("The data of division %d still have probability 0 in run %d\n",
                    i % numDivisions + 1, i / numDivisions + 1);
  }
  if (status == NO_ERROR) return NO_ERROR;
  return Refuse("Change what the model fixes there, or the starting values\n");
}

}  // namespace kestrel

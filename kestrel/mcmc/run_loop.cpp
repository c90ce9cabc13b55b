#include "kestrel/mcmc/run_loop.hpp"

#include <algorithm>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/mcmc/heat_swaps.hpp"
#include "kestrel/moves/move_choice.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

// The chains of a run meet at the next swap. On several processes they would wait for the one with
// the dearest proposal, so there they all choose by the same number. Since it doesn't depend on
// their states, each still samples from its own distribution.
std::vector<KesFlt> DrawSharedChoices(Seed& choiceSeed) {
  std::vector<KesFlt> draws;  // [run]
  if (processes.num_procs == 1) return draws;
  for (int run = 0; run < chainParams.numRuns; ++run) draws.push_back(RandomNumber(choiceSeed));
  return draws;
}

void TryProposals(ActiveRun& run, Seed& seed) {
  const std::vector<KesFlt> shared = DrawSharedChoices(run.choiceSeed);
  for (std::size_t slot = 0; slot < run.chains.size(); ++slot) {
    RunningChain& chain = run.chains[slot];
    const int id = chainStates.chainId[slot];
    const int choice = shared.empty() ? PickProposal(seed, id)
                                      : FindProposal(shared[id / chainParams.numChains], id);
    McmcMove& move = *usedMoves[choice];
    chain.Step(move, {Temperature(id), run.powerSS}, seed);
    run.maxLnL0[id] = std::max(run.maxLnL0[id], chain.curLnL);
  }
}

// Remembers failures up to the next check.
class ErrorCount {
 public:
  void Add(Status status) { failed_ = failed_ || status != NO_ERROR; }
  Status Check(const char* message) const {
    return message != nullptr && AnyFailed(failed_) ? Refuse("%s", message) : NO_ERROR;
  }

 private:
  bool failed_ = false;
};

}  // namespace

Status RunGenerations(ActiveRun& run, const RunServices& services, Seed& seed) {
  ErrorCount errors;
  while (run.generation < chainParams.numGen && !run.isOver) {
    ++run.generation;
    TryProposals(run, seed);
    for (const auto& service : services) {
      if (run.isOver || !service->IsDue(run.generation)) continue;
      const RunService::Checks checks = service->ErrorChecks();
      if (errors.Check(checks.before) != NO_ERROR) return ERROR;
      errors.Add(service->Run(run.generation));
      if (errors.Check(checks.after) != NO_ERROR) return ERROR;
    }
  }
  return NO_ERROR;
}

}  // namespace kestrel

/*
 * Takes an analysis from the current chain states to its reports. RunChain creates the chains,
 * compares their scores with those of an earlier run and lets RunFromStartToEnd add the services,
 * begin or continue the files and go through the generations. RunParts holds what these steps
 * share, and services refer to its members, so it must outlive the loop. Failures are put together
 * by AnyFailed, so that the processes give up at the same point.
 */
#include "kestrel/mcmc/run_chain.hpp"

#include <cstdint>
#include <ctime>
#include <memory>
#include <string>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/mcmc/append_check.hpp"
#include "kestrel/mcmc/chain_distribution.hpp"
#include "kestrel/mcmc/checkpoint_step.hpp"
#include "kestrel/mcmc/diagnostic_step.hpp"
#include "kestrel/mcmc/diagnostics_file.hpp"
#include "kestrel/mcmc/earlier_files.hpp"
#include "kestrel/mcmc/heat_swaps.hpp"
#include "kestrel/mcmc/impossible_states.hpp"
#include "kestrel/mcmc/progress_output.hpp"
#include "kestrel/mcmc/run_end.hpp"
#include "kestrel/mcmc/run_loop.hpp"
#include "kestrel/mcmc/run_reports.hpp"
#include "kestrel/mcmc/sample_step.hpp"
#include "kestrel/mcmc/stepping_stone.hpp"
#include "kestrel/mcmc/topology_diagnostics.hpp"
#include "kestrel/model/clock_rate_start.hpp"
#include "kestrel/moves/move_choice.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/samples/output_files.hpp"

namespace kestrel {
namespace {

// One unrooted tree is enough to require four taxa. Three pass when all trees are rooted, and two
// are refused either way.
Status CheckNumberOfTaxa() {
  bool allRooted = YES;
  for (int tree = 0; tree < numTrees(); ++tree) {
    allRooted = allRooted && GetTreeFromIndex(tree, 0, 0).isRooted;
  }
  const int count = localTaxa.numLocalTaxa;
  if (!allRooted && count <= 3) return Refuse("There must be at least four taxa in the analysis\n");
  if (count <= 2) return Refuse("There must be at least three taxa in the analysis\n");
  return NO_ERROR;
}

void StartChains(ActiveRun& run) {
  const int numChains = chainParams.numChains;
  for (int slot = 0; slot < chainStates.numLocalChains; ++slot) {
    if (slot % numChains == 0) {
      const std::string which =
          chainParams.numRuns > 1 ? common::Format(" for run %d", slot / numChains + 1) : "";
      KestrelPrint("\n");
      PrintMessage("Initial log likelihoods and log prior probs%s:\n", which.c_str());
    }
    // Slots are filled in ascending order, so run.chains[slot] and chainStates.chainId[slot] speak
    // of the same chain.
    const RunningChain& chain = run.chains.emplace_back(slot);
    PrintMessage("   Chain %d -- %.6f -- %.6f\n", slot % numChains + 1, chain.curLnL,
                 chain.curLnPr);
  }
  KestrelPrint("\n");
  const int numOthers = chainStates.numGlobalChains - chainStates.numLocalChains;
  if (processes.num_procs > 1) {
    PrintMessage("There are %d more chains on %s\n\n", numOthers,
                 processes.num_procs > 2 ? "other processor(s)" : "the other processor");
  }
  run.swapInfo.assign(chainParams.numRuns, IntegerMatrix(numChains));
  // Indexed by chain id and not by slot, hence the global number. TryProposals raises the entries
  // of the chains it steps.
  run.maxLnL0.assign(chainStates.numGlobalChains, -1e8);
  // Behind the seeds of the processes' own streams.
  run.choiceSeed = ToSeed(std::int64_t{settings.globalSeed} + processes.num_procs + 1);
  // Taken after the chains are made, so that the estimate of the time left counts just the
  // generations.
  run.startTime = std::time(nullptr);
  run.startClock = std::clock();
}

// A run with its files and with what happens beside the tries of its chains.
struct RunParts {
  // Members are destroyed in reverse order. The run, the files and the splits stand before the
  // services that refer to them, so they are still there when the services go.
  ActiveRun run;
  RunFiles files;
  std::unique_ptr<SampledSplits> splits = MakeSampledSplits();
  RunServices services;
  // Among the services:
  DiagnosticStep* diagnostics = nullptr;
  // Points into the list of services, which owns the object, and is null until AddServices has
  // run.
  DiagnosticsFile* diagnosticsFile = nullptr;
  SteppingStones* steps = nullptr;  // null outside of stepping-stone runs
};

// Moves the service into the list and returns a plain pointer to it, read before the move empties
// the unique_ptr. It stays valid when the vector grows, since only the owning pointers are moved,
// and must not be deleted.
template <class Service>
Service* Add(RunServices& services, std::unique_ptr<Service> service) {
  Service* const added = service.get();
  services.push_back(std::move(service));
  return added;
}

// In the order of the run loop.
Status AddServices(RunParts& parts, const CheckPointInfo& earlier, Seed& seed) {
  // The order counts, as the loop calls the services one after another in each generation. Swaps
  // come before the sample, and RunEnd comes after the diagnostics, so that it can act on
  // hasReachedStopVal in the same generation.
  RunServices& services = parts.services;
  ActiveRun& run = parts.run;
  Add(services, std::make_unique<SwapStep>(run, seed));
  Add(services, std::make_unique<ImpossibleStart>(run));
  // Copies run.generation as its starting point, so RunChain must have set that from the earlier
  // run by now.
  Add(services, std::make_unique<ProgressStep>(run));
  Add(services, std::make_unique<SampleStep>(run, parts.files, *parts.splits));
  parts.diagnostics = Add(services, std::make_unique<DiagnosticStep>(run, *parts.splits));
  parts.diagnosticsFile =
      Add(services, std::make_unique<DiagnosticsFile>(run, *parts.diagnostics, *parts.splits,
                                                      parts.files.fpMcmc));
  // Either the stepping stones or RunEnd join the list, so a stepping-stone run never asks for
  // more generations.
  if (chainParams.isSS) {
    auto steps = PlanSteps(run, *parts.diagnostics, parts.files, earlier.stepSums);
    if (steps == nullptr) return ERROR;
    parts.steps = Add(services, std::move(steps));
  } else {
    Add(services, std::make_unique<RunEnd>(run));
  }
  // Comes after the branch above because it takes parts.steps, which stays null without stepping
  // stones.
  Add(services, std::make_unique<CheckpointStep>(run, parts.files, parts.steps));
  return NO_ERROR;
}

Status BeginRun(RunParts& parts) {
  if (AnyFailed(PreparePrintFiles(parts.files) != NO_ERROR)) {
    return Refuse("Error preparing print files on at least one processor\n");
  }
  // The processes agree after each Begin, so none goes on to the next service when another has
  // failed.
  for (const auto& service : parts.services) {
    if (AnyFailed(service->Begin() != NO_ERROR)) return Refuse("Aborting run.\n");
  }
  return NO_ERROR;
}

Status ContinueRun(RunParts& parts, const CheckPointInfo& earlier) {
  // Both results go into one AnyFailed call, so the processes meet there even if one of them fails
  // early. The || leaves the diagnostics file alone when the other files could not be taken over.
  if (AnyFailed(TakeOverFiles(earlier, parts.files, *parts.splits, parts.steps) != NO_ERROR ||
                parts.diagnosticsFile->Continue() != NO_ERROR)) {
    return Refuse(" Error appending to previous run\n");
  }
  // Begin isn't called for a continued run, so the heading that ProgressStep::Begin would print is
  // printed here.
  if (!chainParams.isSS) PrintBurninNote();
  KestrelPrint("\n");
  PrintMessage("Chain results (continued from previous run; %d generations requested):\n\n",
               chainParams.numGen);
  // Without autotune the condition fails at once and nothing is resumed.
  for (int id = 0; chainParams.autotune && id < chainStates.numGlobalChains; ++id) {
    ResumeAutotuning(id, parts.run.generation);
  }
  return NO_ERROR;
}

Status RunFromStartToEnd(RunParts& parts, const CheckPointInfo& earlier, Seed& seed) {
  if (CheckStart(parts.run) != NO_ERROR || AddServices(parts, earlier, seed) != NO_ERROR) {
    return ERROR;
  }
  // Generation 0 means that there is nothing to append to.
  const Status status = parts.run.generation == 0 ? BeginRun(parts) : ContinueRun(parts, earlier);
  if (status != NO_ERROR || RunGenerations(parts.run, parts.services, seed) != NO_ERROR) {
    return ERROR;
  }
  return CheckStates(parts.run);
}

}  // namespace

Status RunChain(const CheckPointInfo& earlier, Seed& seed) {
  if (CheckNumberOfTaxa() != NO_ERROR) return ERROR;
  // Must come before StartChains and the loop, which read the ids by slot.
  SetChainIds();
  RedistributeParamVals();
  RunParts parts;
  parts.run.generation = earlier.generation;
  StartChains(parts.run);
  if (AnyFailed(CompareScores(earlier, parts.run) != NO_ERROR)) return ERROR;
  // Kept instead of returned, so that the files are closed, the ids reset and the ages renewed
  // after a failure too.
  Status status = RunFromStartToEnd(parts, earlier, seed);
  if (CloseKSPrintFiles(parts.files) != NO_ERROR) status = ERROR;
  ResetChainIds();
  for (int chain = 0; chain < chainStates.numGlobalChains; ++chain) RenewAges(chain);
  // A failure on another process, also one in closing its files, ends the command here before the
  // reports.
  if (AnyFailed(status != NO_ERROR)) return ERROR;
  PrintReports(parts.run, *parts.splits, parts.steps);
  return NO_ERROR;
}

}  // namespace kestrel

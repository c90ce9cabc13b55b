#include "kestrel/mcmc/run_chain.hpp"

#include <ctime>
#include <memory>
#include <string>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/mcmc/chain_distribution.hpp"
#include "kestrel/mcmc/checkpoint_step.hpp"
#include "kestrel/mcmc/diagnostic_step.hpp"
#include "kestrel/mcmc/progress_output.hpp"
#include "kestrel/mcmc/run_end.hpp"
#include "kestrel/mcmc/run_loop.hpp"
#include "kestrel/mcmc/run_reports.hpp"
#include "kestrel/mcmc/sample_step.hpp"
#include "kestrel/mcmc/topology_diagnostics.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/samples/output_files.hpp"

namespace kestrel {
namespace {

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
  run.maxLnL0.assign(chainStates.numGlobalChains, -1e8);
  run.startTime = std::time(nullptr);
  run.startClock = std::clock();
}

// In the order of the run loop.
RunServices MakeServices(ActiveRun& run, RunFiles& files, SampledSplits& splits) {
  RunServices services;
  services.push_back(std::make_unique<ProgressStep>(run));
  services.push_back(std::make_unique<SampleStep>(run, files, splits));
  services.push_back(std::make_unique<DiagnosticStep>(run, splits));
  services.push_back(std::make_unique<RunEnd>(run));
  services.push_back(std::make_unique<CheckpointStep>());
  return services;
}

Status Begin(const RunServices& services) {
  for (const auto& service : services) {
    if (AnyFailed(service->Begin() != NO_ERROR)) return Refuse("Aborting run.\n");
  }
  return NO_ERROR;
}

Status RunWithFiles(ActiveRun& run, RunFiles& files, Seed& seed) {
  const std::unique_ptr<SampledSplits> splits = MakeSampledSplits();
  const RunServices services = MakeServices(run, files, *splits);
  if (AnyFailed(PreparePrintFiles(files) != NO_ERROR)) {
    return Refuse("Error preparing print files on at least one processor\n");
  }
  if (run.generation == 0 && Begin(services) != NO_ERROR) return ERROR;
  return RunGenerations(run, services, seed);
}

}  // namespace

Status RunChain(const CheckPointInfo& earlier, Seed& seed) {
  if (CheckNumberOfTaxa() != NO_ERROR) return ERROR;
  SetChainIds();
  ActiveRun run;
  run.generation = earlier.generation;
  StartChains(run);
  RunFiles files;
  Status status = RunWithFiles(run, files, seed);
  if (CloseKSPrintFiles(files) != NO_ERROR) status = ERROR;
  ResetChainIds();
  if (AnyFailed(status != NO_ERROR)) return ERROR;
  PrintReports(run);
  return NO_ERROR;
}

}  // namespace kestrel

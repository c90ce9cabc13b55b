/*
 * Carries out the mcmc and ss commands. DoMcmc checks the setup, passes settings on to the
 * summaries and runs the analysis: the moves and likelihoods are prepared, the start state is set
 * and the chains run. The first step that fails ends the command with ERROR. DoSs is the same run
 * with the settings of SteppingStoneMode around it. Two guard objects do their work in
 * destructors, so the memory is released and the settings are put back on each way out.
 */
#include "kestrel/mcmc/mcmc_command.hpp"

#include <algorithm>
#include <array>
#include <cstdint>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/likelihood/run_preparation.hpp"
#include "kestrel/mcmc/chain_distribution.hpp"
#include "kestrel/mcmc/heat_swaps.hpp"
#include "kestrel/mcmc/proposal_summary.hpp"
#include "kestrel/mcmc/run_chain.hpp"
#include "kestrel/mcmc/start_state.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/model/chain_trees.hpp"
#include "kestrel/model/model_check.hpp"
#include "kestrel/model_commands/model_display.hpp"
#include "kestrel/moves/move_choice.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/samples/output_files.hpp"

namespace kestrel {
namespace {

Status CheckSetup() {
  if (!characters.defMatrix) return Refuse("A character matrix must be defined first\n");
  if (EnsureAnalysis() == NO_ERROR) return NO_ERROR;
  PrintMessage("The analysis could not be started because there was an error during its setup.\n");
  return Refuse("Refer to error messeges printed during modeal set up to adress the problem.\n");
}

void TellSummaries() {
  sumpParams.numRuns = sumtParams.numRuns = sumssParams.numRuns = chainParams.numRuns;
  if (chainParams.fileNameChanged) SetFileNames();
  chainParams.fileNameChanged = NO;
  SetComparedFiles(static_cast<int>(PrintedTrees().size()));
}

Status DistributeChains() {
  // One chain for each process is the least: with 3 chains on 4 processes, one of them would have
  // nothing to run.
  if (chainStates.numGlobalChains < processes.num_procs) {
    PrintMessage("The number of chains must be at least as great\n");
    return Refuse("as the number of processors (%d)\n", processes.num_procs);
  }
  for (int process = 0; process < processes.num_procs; ++process) {
    PrintMessage("Number of chains on processor %d = %d\n", process + 1, BlockOf(process).count);
  }
  SetChainIds();
  return NO_ERROR;
}

bool HasMove(int chainId) {
  return std::ranges::any_of(usedMoves, [chainId](const McmcMove* move) {
    return move->chains[chainId].relProposalProb > 0.0;
  });
}

Status ChooseMoves() {
  SetUsedMoves();
  // Goes through the chains of all processes, not just the local ones, so a chain without moves is
  // noticed wherever it will run.
  for (int id = 0; id < chainStates.numGlobalChains; ++id) {
    if (HasMove(id)) continue;
    PrintMessage("No move is currently switched on.\n");
    PrintMessage("There must be at least one move to run an MCMC analysis.\n");
    return Refuse("Switch on moves using the 'propset' command.\n");
  }
  ShowMoveSummary();
  return NO_ERROR;
}

Status PrepareRun(Seed seed) {
  PrintMessage("Seed = %d\n", seed);
  PrintMessage("Swapseed = %d\n", settings.swapSeed);
  ShowModel();
  KestrelPrint("\n");
  if (CheckModel() != NO_ERROR || DistributeChains() != NO_ERROR) return ERROR;
  PrintMessage("Number of taxa = %d\n", localTaxa.numLocalTaxa);
  PrintMessage("Number of characters = %d\n", compressedData.numLocalChar);
  if (ChooseMoves() != NO_ERROR) return ERROR;
  return SetUpLikelihoods();
}

// The processes set up later analyses alike.
Seed SeedOfRoot(Seed seed) {
  // Only process 0 adds anything but 0, so the sum is its seed: 7 + 0 + 0 = 7 on each of three
  // processes.
  std::array<int, 1> ofRoot = {IsRoot() ? seed : 0};
  SumToAll(ofRoot);
  return ofRoot[0];
}

Status RunAnalysis() {
  PrintMessage("Running Markov chain\n");
  if (CheckTemperature() != NO_ERROR) return ERROR;
  // Every process has a random stream of its own.
  Seed seed = ToSeed(std::int64_t{settings.globalSeed} + processes.proc_id + 1);
  GetStamp();
  CheckPointInfo earlier;
  if (PrepareRun(seed) != NO_ERROR) return ERROR;
  // The processes draw different start states, of which only those of process 0 count.
  if (AnyFailed(SetStartState(seed, earlier) != NO_ERROR)) return ERROR;
  if (RunChain(earlier, seed) != NO_ERROR) return ERROR;
  // Reached only when the run has ended well. After an error the marks and the global seed aren't
  // touched here.
  analysis.hasStartValues = NO;
  analysis.hasRun = YES;
  analysis.isOlderThanSeed = NO;
  settings.globalSeed = SeedOfRoot(seed);
  return NO_ERROR;
}

// What a run holds beside its own records is released however the run ends.
class RunMemory {
 public:
  RunMemory() = default;
  ~RunMemory() {
    FreeLikelihoods();
    usedMoves.clear();
  }
  RunMemory(const RunMemory&) = delete;
  RunMemory& operator=(const RunMemory&) = delete;
};

// The settings of an ss command while it runs.
class SteppingStoneMode {
 public:
  SteppingStoneMode() : burninSS_(chainParams.burninSS), relBurnin_(chainParams.relBurnin) {
    if (burninSS_ < 0) {
      // Steps more than there are: so much of the run is the burn-in.
      const std::int64_t numParts = std::int64_t{chainParams.numStepsSS} - burninSS_;
      // With 50 steps and a burn-in of -1 there are 51 parts: 102000 generations, sampled every
      // 100, give 102000 / 5100 = 20 samples. The division rounds down.
      chainParams.burninSS =
          static_cast<int>(chainParams.numGen / (chainParams.sampleFreq * numParts));
    }
    chainParams.stepRelativeBurninSS = relBurnin_;
    chainParams.relBurnin = YES;
    chainParams.isSS = YES;
  }
  ~SteppingStoneMode() {
    chainParams.isSS = NO;
    chainParams.relBurnin = relBurnin_;
    // The user's own value goes back, negative or not, so the next ss command works out its
    // burn-in anew from its own length.
    chainParams.burninSS = burninSS_;
  }
  SteppingStoneMode(const SteppingStoneMode&) = delete;
  SteppingStoneMode& operator=(const SteppingStoneMode&) = delete;

 private:
  int burninSS_;
  bool relBurnin_;
};

}  // namespace

Status DoMcmc() {
  if (CheckSetup() != NO_ERROR) return ERROR;
  TellSummaries();
  const RunMemory memory;
  return RunAnalysis();
}

Status DoSs() {
  const int numSamples = chainParams.numGen / chainParams.sampleFreq;
  // Compares the value as the user has set it, so a negative one passes here and is worked out by
  // SteppingStoneMode. 1000 generations sampled every 100 make 10 samples, and a burn-in of 10
  // would leave none of them.
  if (chainParams.burninSS >= numSamples) {
    return Refuse(
        "   ERROR: Burnin %d samples is too large compared with requested total %d samples (%d "
        "generations).\n",
        chainParams.burninSS, numSamples, chainParams.numGen);
  }
  const SteppingStoneMode mode;
  return DoMcmc();
}

}  // namespace kestrel

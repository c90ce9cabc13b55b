/*
 * Prints the heading of the chain results and then one line for each generation in which the step
 * is due. Run joins the generation number, the likelihoods of the chains in this process, a note
 * on those elsewhere and, once a generation has been done, an estimate of the time left. Which
 * chain is cold and which run it belongs to is worked out from chainStates.chainId, so the
 * brackets follow the swaps while the likelihoods stay in slot order.
 */
#include "kestrel/mcmc/progress_output.hpp"

#include <algorithm>
#include <string>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using common::Format;

// Ids count through the runs one after another: with numChains = 4, ids 0 and 4 are cold and id 5
// belongs to run 1.
bool IsCold(int chainId) { return chainId % chainParams.numChains == 0; }
int RunOf(int chainId) { return chainId / chainParams.numChains; }

std::string Note(const std::string& text, bool isAboutColdChains) {
  return isAboutColdChains ? "[..." + text + "...] " : "(..." + text + "...) ";
}

std::string LikelihoodOf(const ActiveRun& run, std::size_t slot) {
  const KesFlt lnL = run.chains[slot].curLnL;
  // Heated chains give an empty text without printAll, which LocalChains takes as a sign not to
  // count them against printMax.
  if (!IsCold(chainStates.chainId[slot])) {
    return chainParams.printAll ? Format("(%1.3f) ", lnL) : "";
  }
  return Format(chainParams.printAll ? "[%1.3f] " : "[%1.3f] .. ", lnL);
}

std::string LocalChains(const ActiveRun& run) {
  const std::vector<int>& ids = chainStates.chainId;
  const auto numCold = std::ranges::count_if(ids, IsCold);
  // The size test keeps a single cold chain from being counted at both ends.
  const int numColdAtEnds =
      (IsCold(ids.front()) ? 1 : 0) + (ids.size() > 1 && IsCold(ids.back()) ? 1 : 0);
  std::string text;
  int numShown = 0;
  for (std::size_t slot = 0; slot < ids.size(); ++slot) {
    if (numShown == chainParams.printMax) {
      const int numHidden = chainStates.numLocalChains - chainParams.printMax;
      return text + Note(Format("%d more local chains", numHidden), numCold > numColdAtEnds);
    }
    const std::string likelihood = LikelihoodOf(run, slot);
    if (!likelihood.empty()) ++numShown;
    text += likelihood;
    if (slot + 1 < ids.size() && RunOf(ids[slot + 1]) != RunOf(ids[slot])) text += "* ";
  }
  return text;
}

std::string RemoteChains() {
  const auto numCold = std::ranges::count_if(chainStates.chainId, IsCold);
  const int numRemote = chainStates.numGlobalChains - chainStates.numLocalChains;
  // Each run has one cold chain, so fewer cold ones here than runs means that another process
  // holds one.
  return Note(Format("%d remote chains", numRemote), numCold < chainParams.numRuns);
}

}  // namespace

void PrintBurninNote() {
  if (!chainParams.mcmcDiagn || chainParams.numRuns < 2) return;
  KestrelPrint("\n");
  if (chainParams.relBurnin) {
    PrintMessage("Using a relative burnin of %.1f %% for diagnostics\n",
                 100.0 * chainParams.burninFrac);
  } else {
    PrintMessage("Using an absolute burnin of %d samples for diagnostics\n", chainParams.burnin);
  }
}

Status ProgressStep::Begin() {
  if (!chainParams.isSS) PrintBurninNote();
  KestrelPrint("\n");
  PrintMessage("Chain results (%d generations requested):\n\n", chainParams.numGen);
  return Run(0);
}

bool ProgressStep::IsDue(int generation) const { return generation % chainParams.printFreq == 0; }

Status ProgressStep::Run(int generation) {
  std::string line = Format("%4d -- ", generation) + LocalChains(run_) + RemoteChains();
  if (generation > startGeneration_) {
    const KesFlt elapsed = std::difftime(std::time(nullptr), run_.startTime);
    // The mean time per generation since the start, times those to come: 3723 s for 1500
    // generations with 1500 left gives 1:02:03. The condition above keeps the divisor from being
    // 0.
    const auto left = static_cast<long>(elapsed / (generation - startGeneration_) *
                                        (chainParams.numGen - generation));
    line += Format("-- %ld:%02ld:%02ld", left / 3600, left % 3600 / 60, left % 60);
  }
  PrintMessage("%s\n", line.c_str());
  return NO_ERROR;
}

}  // namespace kestrel

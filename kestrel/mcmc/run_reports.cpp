#include "kestrel/mcmc/run_reports.hpp"

#include <string>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using common::Format;

void PrintTimes(const ActiveRun& run) {
  const auto seconds = static_cast<int>(std::difftime(std::time(nullptr), run.startTime));
  std::string text = Format("%d seconds", seconds);
  if (seconds < 1) text = "less than 1 second";
  if (seconds == 1) text = "1 second";
  if (seconds > 60) text = Format("%d mins %d seconds", seconds % 3600 / 60, seconds % 60);
  if (seconds > 3600) text = Format("%d hours ", seconds / 3600) + text;
  KestrelPrint("\n");
  PrintMessage("Analysis completed in %s\n", text.c_str());
  PrintMessage("Analysis used %1.2f seconds of CPU time on processor 0\n",
               static_cast<KesFlt>(std::clock() - run.startClock) / CLOCKS_PER_SEC);
}

void PrintBestStates(const ActiveRun& run) {
  const bool isHeated = chainParams.numChains > 1;
  for (int i = 0; i < chainParams.numRuns; ++i) {
    const KesFlt best = run.maxLnL0[i * chainParams.numChains];
    if (chainParams.numRuns == 1) {
      PrintMessage("Log likelihood of best state%s was %1.2f\n",
                   isHeated ? " for \"cold\" chain" : "", best);
    } else {
      PrintMessage("Likelihood of best state for %srun %d was %1.2f\n",
                   isHeated ? "\"cold\" chain of " : "", i + 1, best);
    }
  }
}

// The heading names the chain as far as there are several.
std::string AcceptanceHeading(int chainId) {
  const int position = chainId % chainParams.numChains;
  std::string text = "Acceptance rates for the moves";
  if (chainParams.numChains > 1)
    text += position == 0 ? " in the \"cold\" chain" : Format(" in chain %d", position + 1);
  if (chainParams.numRuns > 1)
    text += Format(chainParams.numChains > 1 ? " of run %d" : " in run %d",
                   chainId / chainParams.numChains + 1);
  return text + (position == 0 ? ":\n" : " (heated):\n\n");
}

void PrintAcceptance(int chainId) {
  if (chainParams.numChains > 1) KestrelPrint("\n");
  PrintMessage("%s", AcceptanceHeading(chainId).c_str());
  PrintMessage("   With prob.   (last %d)   chain accepted proposals by move\n",
               chainParams.tuneFreq);
  for (const McmcMove* move : usedMoves) {
    const ChainMove& chain = move->chains[chainId];
    if (chain.nTotTried > 0) {
      PrintMessage("    %6.1f %%     (%3.0f %%)     %s\n",
                   100.0 * chain.nTotAccepted / chain.nTotTried, 100.0 * chain.lastAcceptanceRate,
                   move->name.c_str());
    } else {
      PrintMessage("       NA           NA       %s\n", move->name.c_str());
    }
  }
}

}  // namespace

void PrintReports(ActiveRun& run) {
  PrintTimes(run);
  PrintBestStates(run);
  for (int id = 0; id < chainStates.numGlobalChains; ++id) {
    if (id % chainParams.numChains == 0 || chainParams.allChains) PrintAcceptance(id);
  }
}

}  // namespace kestrel

/*
 * Prints the closing reports of a run, with PrintReports as the only entry. It goes from times and
 * best states to acceptance rates, chain swaps and a possible warning about runs that disagree.
 * Chains are numbered through all runs, so run r, counted from 0, starts with its cold chain at r
 * * numChains; the reports rely on this order to find a chain's run and place.
 */
#include "kestrel/mcmc/run_reports.hpp"

#include <optional>
#include <string>
#include <vector>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/mcmc/heat_swaps.hpp"
#include "kestrel/mcmc/swap_report.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using common::Format;

// The bounds are exclusive, so 60 gives "60 seconds" and 61 gives "1 mins 1 seconds". For 100000
// seconds the hours are 27, the remaining 2800 seconds give 46 minutes, and 40 seconds are left.
std::string Duration(int seconds) {
  if (seconds > 3600) {
    return Format("%d hours %d mins %d seconds", seconds / 3600, seconds % 3600 / 60, seconds % 60);
  }
  if (seconds > 60) return Format("%d mins %d seconds", seconds / 60, seconds % 60);
  if (seconds > 1) return Format("%d seconds", seconds);
  return seconds == 1 ? "1 second" : "less than 1 second";
}

void PrintTimes(const ActiveRun& run) {
  // Elapsed time comes from the calendar clock, while the CPU time below counts processor ticks
  // since startClock, so the two can differ widely.
  const auto seconds = static_cast<int>(std::difftime(std::time(nullptr), run.startTime));
  KestrelPrint("\n");
  PrintMessage("Analysis completed in %s\n", Duration(seconds).c_str());
  PrintMessage("Analysis used %1.2f seconds of CPU time on processor 0\n",
               static_cast<KesFlt>(std::clock() - run.startClock) / CLOCKS_PER_SEC);
}

void PrintBestStates(const std::vector<KesFlt>& maxLnL0) {
  const bool isHeated = chainParams.numChains > 1;
  for (int i = 0; i < chainParams.numRuns; ++i) {
    const KesFlt best = maxLnL0[i * chainParams.numChains];
    if (chainParams.numRuns == 1) {
      PrintMessage("Log likelihood of best state%s was %1.2f\n",
                   isHeated ? " for \"cold\" chain" : "", best);
    } else {
      PrintMessage("Likelihood of best state for %srun %d was %1.2f\n",
                   isHeated ? "\"cold\" chain of " : "", i + 1, best);
    }
  }
}

// Names the chain as far as there are several.
std::string AcceptanceHeading(int chainId) {
  // With two chains per run, id 3 has position 1 in run 2 and gives " in chain 2 of run 2
  // (heated)". Position 0 is the cold chain.
  const int position = chainId % chainParams.numChains;
  const int run = chainId / chainParams.numChains + 1;
  std::string who;
  if (chainParams.numChains > 1) {
    who = position == 0 ? " in the \"cold\" chain" : Format(" in chain %d", position + 1);
  }
  // The run is joined with "of" when a chain has been named before it, and with "in" when it
  // stands alone.
  if (chainParams.numRuns > 1) who += Format(who.empty() ? " in run %d" : " of run %d", run);
  return "Acceptance rates for the moves" + who + (position == 0 ? ":\n" : " (heated):\n\n");
}

void PrintAcceptance(int chainId) {
  if (chainParams.numChains > 1) KestrelPrint("\n");
  PrintMessage("%s", AcceptanceHeading(chainId).c_str());
  PrintMessage("   With prob.   (last %d)   chain accepted proposals by move\n",
               chainParams.tuneFreq);
  for (const McmcMove* move : usedMoves) {
    const ChainMove& chain = move->chains[chainId];
    // A move that was never tried has no rate, and dividing by its zero tries must be avoided.
    if (chain.nTotTried == 0) {
      PrintMessage("       NA           NA       %s\n", move->name.c_str());
      continue;
    }
    PrintMessage("    %6.1f %%     (%3.0f %%)     %s\n",
                 100.0 * chain.nTotAccepted / chain.nTotTried, 100.0 * chain.lastAcceptanceRate,
                 move->name.c_str());
  }
}

void WarnOfDivergence(KesFlt deviation) {
  KestrelPrint("\n");
  for (const char* line :
       {"************************* WARNING!! ************************************  ",
        "Kestrel suspects that your runs have not converged because the tree       ",
        "samples are very different (average standard deviation of split frequen-  "}) {
    PrintMessage("%s\n", line);
  }
  PrintMessage("cies larger than 0.10 (%1.2f)). Kestrel suggests that you run the ana-   \n",
               deviation);
  PrintMessage("lysis longer or try to improve the MCMC sampling efficiency by fine-      \n");
  PrintMessage("tuning MCMC proposal or heating parameters.                               \n");
}

}  // namespace

void PrintReports(ActiveRun& run, const SampledSplits& splits, SteppingStones* steps) {
  // A copy, so that MaxToRoot leaves the values in the run itself as they are.
  std::vector<KesFlt> maxLnL0 = run.maxLnL0;
  MaxToRoot(maxLnL0);
  PrintTimes(run);
  PrintBestStates(maxLnL0);
  if (steps != nullptr) steps->PrintMarginalLikelihoods();
  // Cold chains are always reported, heated ones only with allChains.
  for (int id = 0; id < chainStates.numGlobalChains; ++id) {
    if (id % chainParams.numChains == 0 || chainParams.allChains) PrintAcceptance(id);
  }
  // Has to come before PrintSwapInfo, which prints from the same run record.
  ReassembleSwapInfo(run);
  PrintSwapInfo(run);
  // Without a value there is nothing to compare and no warning. Exactly 0.1 doesn't warn either,
  // nor does a stepping-stone run.
  const std::optional<KesFlt> deviation = splits.LargestAverage();
  if (steps == nullptr && deviation && *deviation > 0.1) WarnOfDivergence(*deviation);
}

}  // namespace kestrel

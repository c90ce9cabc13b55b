/*
 * Prints how often the chains pick each move, without repeating tables that agree. ShowMoveSummary
 * first compares the runs with each other, then the chains within a run, and has ShowMovesOf print
 * one table for each group that differs. The probabilities come from usedMoves, which must be
 * filled before.
 */
#include "kestrel/mcmc/proposal_summary.hpp"

#include <algorithm>
#include <string>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using common::Format;

bool PickAlike(int chainId, int otherId) {
  return std::ranges::all_of(usedMoves, [=](const McmcMove* move) {
    return AreDoublesEqual(move->chains[chainId].relProposalProb,
                           move->chains[otherId].relProposalProb, 1e-6);
  });
}

// Whether every chain picks like the chain `apart` before it, if that is at least `from`.
bool AllPickAlike(int from, int to, int apart) {
  // With two runs of four chains, apart = 4 compares chain 4 with 0 up to 7 with 3; apart = 1
  // compares neighbours.
  for (int id = from + apart; id < to; ++id) {
    if (!PickAlike(id, id - apart)) return NO;
  }
  return YES;
}

void ShowMovesOf(int chainId, const std::string& whose) {
  KestrelPrint("\n");
  PrintMessage("The MCMC sampler will use the following moves%s:\n", whose.c_str());
  PrintMessage("   With prob.  Chain will use move\n");
  KesFlt sumBefore = 0.0;
  for (const McmcMove* move : usedMoves) {
    const KesFlt sum = move->chains[chainId].cumProposalProb;
    // The stored probabilities are cumulative: 0.2, 0.2 and 1.0 mean shares of 20 %, 0 % and 80 %,
    // and the second move is left out.
    const KesFlt share = sum - sumBefore;
    sumBefore = sum;
    if (AreDoublesEqual(share, 0.0, 1e-6)) continue;
    PrintMessage("    %6.2f %%   %s\n", 100.0 * share, move->name.c_str());
  }
  KestrelPrint("\n");
}

}  // namespace

void ShowMoveSummary() {
  const int numChains = chainParams.numChains;
  const bool sameRuns = AllPickAlike(0, chainStates.numGlobalChains, numChains);
  for (int run = 0; run < (sameRuns ? 1 : chainParams.numRuns); ++run) {
    const int first = run * numChains;
    const bool sameChains = AllPickAlike(first, first + numChains, 1);
    for (int chain = 0; chain < (sameChains ? 1 : numChains); ++chain) {
      std::string whose;
      if (!sameRuns) whose = Format(" for run %d", run + 1);
      // Gives " for run 2, chain 3", or " for chain 3" when the runs agree.
      if (!sameChains) whose += Format(sameRuns ? " for chain %d" : ", chain %d", chain + 1);
      ShowMovesOf(first + chain, whose);
    }
  }
}

}  // namespace kestrel

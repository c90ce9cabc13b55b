/*
 * Lets chains of different heat trade places, within a process or between two. What moves is the
 * chain id, and with it the heat, the site weights and the move records; trees and parameter
 * values stay in their slots. SwapStep draws pairs of slots from a seed that has to run in step on
 * all processes, and AttemptSwap finds out who holds them. Both sides of a swap between processes
 * reach the decision on their own from exchanged numbers. ReassembleSwapInfo later gathers the
 * counts in the root.
 */
#include "kestrel/mcmc/heat_swaps.hpp"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/likelihood/log_likelihood.hpp"
#include "kestrel/likelihood/site_weights.hpp"
#include "kestrel/mcmc/chain_distribution.hpp"
#include "kestrel/mcmc/chain_packing.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

struct Place {
  int process = 0;
  int slot = 0;  // there

  bool IsHere() const { return process == processes.proc_id; }
};

// Walks through the blocks of slots: if process 0 holds 3, global slot 3 is slot 0 of process 1.
// The slot must exist, as nothing else ends the loop.
Place PlaceOf(int globalSlot) {
  Place place;
  while (globalSlot >= BlockOf(place.process).first + BlockOf(place.process).count) {
    ++place.process;
  }
  place.slot = globalSlot - BlockOf(place.process).first;
  return place;
}

// What the decision needs to know about a slot.
struct Partner {
  int id = 0;  // the chain that it stands for
  KesFlt lnL = 0.0;
  KesFlt lnPr = 0.0;
  KesFlt lnLAfter = 0.0;  // under the site weights of the other one's chain
  KesFlt draw = 0.0;      // of the first slot, between 0 and 1
};

Partner Look(const ActiveRun& run, int slot, int otherId) {
  const RunningChain& chain = run.chains[slot];
  // Site weights belong to the chain id, so taking over another id changes the likelihood of the
  // same tree. Without reweighting it stays as it is.
  const KesFlt lnLAfter =
      IsReweighted() ? LogLikeWithWeights(chain.Copies().Now(), WeightRow(otherId)) : chain.curLnL;
  return {chainStates.chainId[slot], chain.curLnL, chain.curLnPr, lnLAfter};
}

// Two processes come to the same answer, since they add the same numbers in the same order.
bool IsAccepted(const Partner& a, const Partner& b, KesFlt power) {
  const KesFlt heatA = Temperature(a.id);
  const KesFlt heatB = Temperature(b.id);
  // The log density of both chains after the swap minus that before. The power scales the
  // likelihood but not the prior. At power 1 without reweighting, heats 1 and 0.5 with sums of lnL
  // and lnPr of -100 and -104 give (1 - 0.5) * (-104 + 100) = -2.
  const KesFlt lnRatio = heatA * (power * b.lnLAfter + b.lnPr) +
                         heatB * (power * a.lnLAfter + a.lnPr) - heatA * (power * a.lnL + a.lnPr) -
                         heatB * (power * b.lnL + b.lnPr);
  return a.draw < AcceptanceProbability(lnRatio);
}

void Count(ActiveRun& run, int idA, int idB, bool isAccepted) {
  const auto [low, high] = std::minmax(idA, idB);
  const int numChains = chainParams.numChains;
  IntegerMatrix& info = run.swapInfo[low / numChains];
  // Attempts go below the diagonal, accepted swaps above. With 4 chains in a run, ids 6 and 5
  // belong to run 1 at positions 2 and 1, so the attempt is counted in [2][1].
  ++info[high % numChains][low % numChains];
  if (isAccepted) ++info[low % numChains][high % numChains];
}

// The prior needs no update, since the parameter values of the slot don't change.
void Play(ActiveRun& run, int slot, int chainId, KesFlt lnL) {
  chainStates.chainId[slot] = chainId;
  run.chains[slot].curLnL = lnL;
}

void SwapHere(ActiveRun& run, int slotA, int slotB, Seed& seed) {
  const int idA = chainStates.chainId[slotA];
  const int idB = chainStates.chainId[slotB];
  Partner a = Look(run, slotA, idB);
  const Partner b = Look(run, slotB, idA);
  a.draw = RandomNumber(seed);
  const bool isAccepted = IsAccepted(a, b, run.powerSS);
  Count(run, idA, idB, isAccepted);
  if (!isAccepted) return;
  Play(run, slotA, idB, a.lnLAfter);
  Play(run, slotB, idA, b.lnLAfter);
}

template <class T>
T Exchange(int process, const T& mine) {
  // The object travels as raw bytes, so T must be trivially copyable and both processes must
  // exchange the same type.
  const std::string bytes =
      ExchangeWith(process, {reinterpret_cast<const char*>(&mine), sizeof(T)});
  T theirs;
  std::memcpy(&theirs, bytes.data(), sizeof(T));
  return theirs;
}

void SwapWith(int process, ActiveRun& run, int slot, bool isFirst, Seed& seed) {
  const int id = chainStates.chainId[slot];
  // Only reweighting needs the id of the other chain beforehand. Otherwise Look ignores the
  // argument, and one exchange is saved.
  Partner mine = Look(run, slot, IsReweighted() ? Exchange(process, id) : id);
  if (isFirst) mine.draw = RandomNumber(seed);
  const Partner theirs = Exchange(process, mine);
  // The first slot comes first on both sides, as the order decides whose draw counts and how the
  // terms are added.
  const bool isAccepted =
      isFirst ? IsAccepted(mine, theirs, run.powerSS) : IsAccepted(theirs, mine, run.powerSS);
  // Counted on one side only, or the sum over the processes would have each attempt twice.
  if (isFirst) Count(run, id, theirs.id, isAccepted);
  if (!isAccepted) return;
  // Move records are kept by chain id, so they follow the chain to its new process. Within one
  // process they are already at hand.
  UnpackMoves(ExchangeWith(process, PackMoves(id)), theirs.id);
  Play(run, slot, theirs.id, mine.lnLAfter);
}

}  // namespace

KesFlt Temperature(int chainId) {
  const int position = chainId % chainParams.numChains;
  if (chainParams.userDefinedTemps) return chainParams.userTemps[position];
  // With a chainTemp of 0.1, position 2 has heat 1 / 1.2 = 0.83. Positions start anew in each run.
  return 1.0 / (1.0 + position * chainParams.chainTemp);
}

Status CheckTemperature() {
  if (!chainParams.userDefinedTemps) return NO_ERROR;
  const std::vector<KesFlt>& temps = chainParams.userTemps;
  if (!AreDoublesEqual(temps[0], 1.0, 1e-30)) {
    return Refuse("The first user-defined temperature must be 1.0.\n");
  }
  const int count = static_cast<int>(temps.size());
  if (count < chainParams.numChains) {
    return Refuse("There are %d chains but only %d user-defined temperatures.\n",
                  chainParams.numChains, count);
  }
  // Looks at the whole list, even at heats beyond the number of chains, which are otherwise
  // allowed.
  if (std::ranges::any_of(temps, [](KesFlt temp) { return temp <= 0.0; })) {
    return Refuse("User-defined temperatures must be greater than 0.\n");
  }
  return NO_ERROR;
}

void GetSwappers(int& a, int& b, int run) {
  const int numChains = chainParams.numChains;
  a = RandomIndex(numChains, settings.swapSeed);
  b = RandomIndex(numChains - 1, settings.swapSeed);
  // Keeps the draw even without a second try. With 4 chains and a = 1, b comes from 0 to 2, and a
  // 1 becomes 3, so 0, 2 and 3 are equally likely. It takes at least 2 chains.
  if (b == a) b = numChains - 1;
  a += run * numChains;
  b += run * numChains;
}

void AttemptSwap(ActiveRun& run, int a, int b, Seed& seed) {
  const Place placeA = PlaceOf(a);
  const Place placeB = PlaceOf(b);
  if (placeA.IsHere() && placeB.IsHere()) {
    SwapHere(run, placeA.slot, placeB.slot, seed);
  } else if (placeA.IsHere()) {
    SwapWith(placeB.process, run, placeA.slot, YES, seed);
  } else if (placeB.IsHere()) {
    SwapWith(placeA.process, run, placeB.slot, NO, seed);
  }
}

bool SwapStep::IsDue(int generation) const {
  return chainParams.numChains > 1 && generation % chainParams.swapFreq == 0;
}

Status SwapStep::Run(int /*generation*/) {
  for (int run = 0; run < chainParams.numRuns; ++run) {
    for (int i = 0; i < chainParams.numSwaps; ++i) {
      int a = 0;
      int b = 0;
      // Drawn by every process for every run, even for slots held elsewhere, so that the swap
      // seeds stay alike.
      GetSwappers(a, b, run);
      AttemptSwap(run_, a, b, seed_);
    }
  }
  return NO_ERROR;
}

void ReassembleSwapInfo(ActiveRun& run) {
  for (IntegerMatrix& info : run.swapInfo) {
    SumToRoot(info.Elements());
    // Counts already handed over must not be added again at the next call. The root keeps its
    // totals.
    if (!IsRoot()) std::ranges::fill(info.Elements(), 0);
  }
}

}  // namespace kestrel

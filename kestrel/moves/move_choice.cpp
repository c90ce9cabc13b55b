/*
 * Decides which proposal a chain tries next and adapts how bold the proposals are. SetUsedMoves
 * has to run first: it fills usedMoves and the cumulative probabilities that FindProposal and
 * ResumeAutotuning read. CountTry then keeps the statistics and, at the end of a batch, calls the
 * autotune function of the proposal's type. These functions all come down to Rescale and differ
 * only in direction.
 */
#include "kestrel/moves/move_choice.hpp"

#include <algorithm>
#include <cmath>

#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

// One chain that wants the proposal is enough, and it is then listed for all chains.
bool IsUsed(const McmcMove& move) {
  return std::ranges::any_of(move.chains,
                             [](const ChainMove& chain) { return chain.relProposalProb > 1e-6; });
}

// Relative probabilities of 1 and 3 become 0.25 and 1. The chain must give some proposal a
// positive probability, since the sum is divided by.
void SetCumulativeProbabilities(int chainId) {
  KesFlt sum = 0.0;
  for (McmcMove* move : usedMoves) {
    ChainMove& chain = move->chains[chainId];
    sum += chain.relProposalProb;
    chain.cumProposalProb = sum;
  }
  for (McmcMove* move : usedMoves) move->chains[chainId].cumProposalProb /= sum;
}

// Scales the value up or down by at most one per cent, and less after many batches.
void Rescale(bool up, int batch, KesFlt& value, KesFlt min, KesFlt max) {
  // The step is one per cent up to batch 10,000 and shrinks from there: batch 1,000,000 gives
  // 0.001. Batches count from 1, as zero can't be divided by.
  const KesFlt step = std::min(0.01, 1.0 / std::sqrt(batch));
  const KesFlt scaled = value * std::exp(up ? step : -step);
  // A step that would reach or pass a bound is dropped, not cut short.
  if (scaled > min && scaled < max) value = scaled;
}

}  // namespace

void SetUsedMoves() {
  usedMoves.clear();
  // The loop below only sets these flags, so old ones have to go first.
  for (ModelInfo& info : modelSettings) info.parsMoveInUse = NO;
  for (const auto& move : moves) {
    if (!IsUsed(*move)) continue;
    // The pointers don't own anything. The list is valid only as long as the moves stay.
    usedMoves.push_back(move.get());
    if (move->moveType->usesParsimony) {
      for (const int division : move->parm->relParts) modelSettings[division].parsMoveInUse = YES;
    }
    for (ChainMove& chain : move->chains) {
      chain.nAccepted = chain.nTried = chain.nTotAccepted = chain.nTotTried = 0;
    }
  }
  for (int id = 0; id < chainStates.numGlobalChains; ++id) SetCumulativeProbabilities(id);
}

int FindProposal(KesFlt draw, int chainId) {
  const auto isReached = [draw, chainId](const McmcMove* move) {
    return draw < move->chains[chainId].cumProposalProb;
  };
  // Rounding may leave the last sum below 1.
  const auto last = usedMoves.end() - 1;
  // The search leaves out the last proposal and falls back on it, so usedMoves must not be empty.
  // With sums of 0.25 and 1, a draw of 0.25 picks the second. A proposal without probability adds
  // nothing to the sum before it and so isn't reached.
  return static_cast<int>(std::find_if(usedMoves.begin(), last, isReached) - usedMoves.begin());
}

int PickProposal(Seed& seed, int chainId) { return FindProposal(RandomNumber(seed), chainId); }

void CountTry(McmcMove& move, int chainId, bool accepted) {
  ChainMove& chain = move.chains[chainId];
  ++chain.nTried;
  ++chain.nTotTried;
  if (accepted) {
    ++chain.nAccepted;
    ++chain.nTotAccepted;
  }
  // Only a full batch goes on. The totals run on after it, while the two counts of the batch start
  // again.
  if (chain.nTried < chainParams.tuneFreq) return;
  chain.lastAcceptanceRate = static_cast<KesFlt>(chain.nAccepted) / chain.nTried;
  chain.nTried = chain.nAccepted = 0;
  // Counted before the tuning, so Rescale gets at least 1 even when a resumed run starts from 0.
  ++chain.nBatches;
  const MoveType& type = *move.moveType;
  if (!chainParams.autotune || type.autotuneFunction == nullptr) return;
  type.autotuneFunction(chain.lastAcceptanceRate, chain.targetRate, chain.nBatches,
                        chain.tuningParam[0], type.tuning[0].minimum, type.tuning[0].maximum);
}

void ResumeAutotuning(int chainId, int numPreviousGen) {
  KesFlt sumBefore = 0.0;
  for (McmcMove* move : usedMoves) {
    ChainMove& chain = move->chains[chainId];
    // The cumulative values differ by the chain's share for this move. A share of 0.25 in 10,000
    // generations means 2,500 tries, or 25 batches of 100.
    const KesFlt share = chain.cumProposalProb - sumBefore;
    sumBefore = chain.cumProposalProb;
    const bool isTuned = chain.targetRate > 0.0;
    chain.nBatches = isTuned ? static_cast<int>(share * numPreviousGen / chainParams.tuneFreq) : 0;
    chain.lastAcceptanceRate = isTuned ? chain.targetRate : 0.0;
  }
}

void AutotuneSlider(KesFlt acceptanceRate, KesFlt targetRate, int batch, KesFlt& tuningParam,
                    KesFlt minTuning, KesFlt maxTuning) {
  Rescale(acceptanceRate > targetRate, batch, tuningParam, minTuning, maxTuning);
}

void AutotuneMultiplier(KesFlt acceptanceRate, KesFlt targetRate, int batch, KesFlt& tuningParam,
                        KesFlt minTuning, KesFlt maxTuning) {
  Rescale(acceptanceRate > targetRate, batch, tuningParam, minTuning, maxTuning);
}

// The directions are exchanged. A rate equal to the target also counts as too low, which means
// smaller steps here as in the other two.
void AutotuneDirichlet(KesFlt acceptanceRate, KesFlt targetRate, int batch, KesFlt& tuningParam,
                       KesFlt minTuning, KesFlt maxTuning) {
  // The larger the value, the smaller the steps.
  Rescale(acceptanceRate <= targetRate, batch, tuningParam, minTuning, maxTuning);
}

}  // namespace kestrel

#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/move_records.hpp"

namespace kestrel {

// Fills usedMoves with the proposals that some chain may pick, and clears their statistics.
void SetUsedMoves();

// Both give an index in usedMoves, by the probabilities of the chain.
int FindProposal(KesFlt draw, int chainId);  // of a number between 0 and 1
int PickProposal(Seed& seed, int chainId);

// Counts a try of the proposal. The last one of a batch gives the acceptance rate, by which the
// first tuning value is adjusted if the run wants that.
void CountTry(McmcMove& move, int chainId, bool accepted);

// Where tuning stands after the generations of an earlier run, which goes on.
void ResumeAutotuning(int chainId, int numPreviousGen);

void AutotuneSlider(KesFlt acceptanceRate, KesFlt targetRate, int batch, KesFlt& tuningParam,
                    KesFlt minTuning, KesFlt maxTuning);
void AutotuneMultiplier(KesFlt acceptanceRate, KesFlt targetRate, int batch, KesFlt& tuningParam,
                        KesFlt minTuning, KesFlt maxTuning);
void AutotuneDirichlet(KesFlt acceptanceRate, KesFlt targetRate, int batch, KesFlt& tuningParam,
                       KesFlt minTuning, KesFlt maxTuning);

}  // namespace kestrel

#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"

namespace kestrel {

// Fills usedMoves with the proposals that some chain may pick, and clears their statistics.
void SetUsedMoves();
int PickProposal(Seed& seed, int chainId);  // index in usedMoves

void AutotuneSlider(KesFlt acceptanceRate, KesFlt targetRate, int batch, KesFlt& tuningParam,
                    KesFlt minTuning, KesFlt maxTuning);
void AutotuneMultiplier(KesFlt acceptanceRate, KesFlt targetRate, int batch, KesFlt& tuningParam,
                        KesFlt minTuning, KesFlt maxTuning);
void AutotuneDirichlet(KesFlt acceptanceRate, KesFlt targetRate, int batch, KesFlt& tuningParam,
                       KesFlt minTuning, KesFlt maxTuning);

}  // namespace kestrel

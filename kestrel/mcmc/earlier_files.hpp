#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/mcmc/diagnostic_step.hpp"
#include "kestrel/mcmc/stepping_stone.hpp"
#include "kestrel/samples/output_files.hpp"

namespace kestrel {

// Opens the files of an earlier run with their samples up to the generation, for a run that is
// appended to it. Its samples count in the diagnostics, and its steps in the marginal likelihoods.
// ERROR after a message.
Status TakeOverFiles(int lastGeneration, RunFiles& files, SampledSplits& splits,
                     SteppingStones* steps);

}  // namespace kestrel

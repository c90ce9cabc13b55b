#pragma once

#include <string>

#include "kestrel/base/types.hpp"
#include "kestrel/mcmc/diagnostic_step.hpp"
#include "kestrel/mcmc/stepping_stone.hpp"
#include "kestrel/samples/checkpoint.hpp"
#include "kestrel/samples/output_files.hpp"

namespace kestrel {

// Tells an appended run whether the files have all samples that were written before the state.
std::string LastSampleNote(const RunFiles& files);

// Opens the files of an earlier run with their samples up to its saved state, for a run that is
// appended to it. Its samples count in the diagnostics, and its steps in the marginal likelihoods.
// ERROR after a message.
Status TakeOverFiles(const CheckPointInfo& earlier, RunFiles& files, SampledSplits& splits,
                     SteppingStones* steps);

}  // namespace kestrel

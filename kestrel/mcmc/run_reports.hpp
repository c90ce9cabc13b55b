#pragma once

#include "kestrel/mcmc/diagnostic_step.hpp"
#include "kestrel/mcmc/run_loop.hpp"
#include "kestrel/mcmc/stepping_stone.hpp"

namespace kestrel {

// Tells the user how a run went: times, best states, acceptance of proposals, whether the runs
// agree. `steps` is null outside of stepping-stone runs.
void PrintReports(ActiveRun& run, const SampledSplits& splits, SteppingStones* steps);

}  // namespace kestrel

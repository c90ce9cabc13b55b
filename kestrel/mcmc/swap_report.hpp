#pragma once

#include "kestrel/mcmc/run_loop.hpp"

namespace kestrel {

// Tells how often chains were swapped, and how hot they are. Nothing for single chains. The counts
// are those of process 0.
void PrintSwapInfo(const ActiveRun& run);

}  // namespace kestrel

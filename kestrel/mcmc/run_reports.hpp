#pragma once

#include "kestrel/mcmc/run_loop.hpp"

namespace kestrel {

// Tells the user how a run went: times, best states, acceptance of proposals.
void PrintReports(const ActiveRun& run);

}  // namespace kestrel

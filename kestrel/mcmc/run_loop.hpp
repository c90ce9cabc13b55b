#pragma once

#include <ctime>
#include <deque>
#include <memory>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/mcmc/run_service.hpp"
#include "kestrel/moves/running_chain.hpp"
#include "kestrel/numerics/matrices.hpp"
#include "kestrel/numerics/random_variables.hpp"

namespace kestrel {

// A run under way in this process.
struct ActiveRun {
  int generation = 0;               // the last one that was finished
  std::deque<RunningChain> chains;  // [slot]
  std::vector<KesFlt> maxLnL0;      // [chainId] best ln likelihood that this process has seen
  // [run] between positions i < j, [i][j] counts the accepted swaps and [j][i] all tries.
  std::vector<IntegerMatrix> swapInfo;
  Seed choiceSeed = 1;          // chooses the proposals of several processes: the same on each
  KesFlt powerSS = 1.0;         // of the likelihood, in the current step of a stepping-stone run
  int stepEnd = -1;             // last generation of that step
  std::time_t startTime = 0;    // later when the program waited for the user
  std::clock_t startClock = 0;  // of the processor
  bool hasReachedStopVal = NO;  // the diagnostics say that the runs agree
  bool isOver = NO;             // a service ends the run before numGen
};

// In the order in which they follow the tries of a generation.
using RunServices = std::vector<std::unique_ptr<RunService>>;

// Goes on to generation chainParams.numGen, which services may change. ERROR after a message, on
// all processes, when something failed on any of them.
Status RunGenerations(ActiveRun& run, const RunServices& services, Seed& seed);

}  // namespace kestrel

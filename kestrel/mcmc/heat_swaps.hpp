#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/mcmc/run_loop.hpp"
#include "kestrel/mcmc/run_service.hpp"
#include "kestrel/numerics/random_variables.hpp"

namespace kestrel {

// The heat of a chain, by its position in the run: 1 for the cold one.
KesFlt Temperature(int chainId);

// Whether the heats fit the chains. ERROR after a message.
Status CheckTemperature();

// Two different slots of a run, numbered over all processes, which draw the same ones.
void GetSwappers(int& a, int& b, int run);

// Two slots of one run may exchange the chains that they stand for. All processes call it, and
// those that hold neither slot return at once. The decision takes a number from the first one's
// seed.
void AttemptSwap(ActiveRun& run, int a, int b, Seed& seed);

// Swaps chains in every run.
class SwapStep : public RunService {
 public:
  SwapStep(ActiveRun& run, Seed& seed) : run_(run), seed_(seed) {}

  bool IsDue(int generation) const override;
  Status Run(int generation) override;

 private:
  ActiveRun& run_;
  Seed& seed_;
};

// Process 0 takes over what the others have counted since the last call.
void ReassembleSwapInfo(ActiveRun& run);

}  // namespace kestrel

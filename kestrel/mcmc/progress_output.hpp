#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/mcmc/run_loop.hpp"

namespace kestrel {

// Shows the likelihoods of the chains and the time that is left.
class ProgressStep : public RunService {
 public:
  // Made before the first generation, from which on it measures the time.
  explicit ProgressStep(const ActiveRun& run) : run_(run), startGeneration_(run.generation) {}

  Status Begin() override;
  bool IsDue(int generation) const override;
  Status Run(int generation) override;

 private:
  const ActiveRun& run_;
  int startGeneration_;
};

// What the heading says about the diagnostics, if there will be any.
void PrintBurninNote();

}  // namespace kestrel

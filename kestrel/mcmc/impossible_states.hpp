#pragma once

#include "kestrel/mcmc/run_loop.hpp"

namespace kestrel {

// Both give ERROR, after messages, and all processes learn of it.

// Where the prior of a chain's state is no number, no proposal will ever be accepted.
Status CheckStart(const ActiveRun& run);
// Whether the data or the parameters still have probability 0 in the cold chain of a run.
Status CheckStates(const ActiveRun& run);

// Ends a run that has had its time to come away from an impossible start.
class ImpossibleStart : public RunService {
 public:
  explicit ImpossibleStart(const ActiveRun& run) : run_(run) {}

  bool IsDue(int generation) const override { return generation == kPatience; }
  Status Run(int /*generation*/) override { return CheckStates(run_); }
  Checks ErrorChecks() const override { return {nullptr, "Aborting run.\n"}; }

 private:
  static constexpr int kPatience = 1000;  // generations

  const ActiveRun& run_;
};

}  // namespace kestrel

#pragma once

#include "kestrel/mcmc/run_loop.hpp"

namespace kestrel {

// ERROR, after a message that names the divisions, when the data still have probability 0 in the
// cold chain of a run. All processes learn of it.
Status CheckLikelihoods(const ActiveRun& run);

// Ends a run that has had its time to come away from an impossible start.
class ImpossibleStart : public RunService {
 public:
  explicit ImpossibleStart(const ActiveRun& run) : run_(run) {}

  bool IsDue(int generation) const override { return generation == kPatience; }
  Status Run(int /*generation*/) override { return CheckLikelihoods(run_); }
  Checks ErrorChecks() const override { return {nullptr, "Aborting run.\n"}; }

 private:
  static constexpr int kPatience = 1000;  // generations

  const ActiveRun& run_;
};

}  // namespace kestrel

#pragma once

#include "kestrel/mcmc/run_loop.hpp"

namespace kestrel {

// Saves the state of all chains from time to time.
class CheckpointStep : public RunService {
 public:
  bool IsDue(int generation) const override;
  Status Run(int generation) override;
  Checks ErrorChecks() const override {
    return {"Error before printing checkpoint\n", "Error in printing checkpoint\n"};
  }
};

}  // namespace kestrel

#pragma once

#include "kestrel/mcmc/run_loop.hpp"

namespace kestrel {

// Asks the user for more generations: their number, 0 to end the run.
int ExtendChainQuery();

// Ends a run when its diagnostics say so, or goes on after the last generation if the user wants
// that. Stepping-stone runs have no such service.
class RunEnd : public RunService {
 public:
  explicit RunEnd(ActiveRun& run) : run_(run) {}

  bool IsDue(int generation) const override;
  Status Run(int generation) override;

 private:
  ActiveRun& run_;
};

}  // namespace kestrel

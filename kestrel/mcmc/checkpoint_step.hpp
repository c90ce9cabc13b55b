#pragma once

#include <string>
#include <vector>

#include "kestrel/mcmc/run_loop.hpp"
#include "kestrel/mcmc/stepping_stone.hpp"
#include "kestrel/samples/output_files.hpp"

namespace kestrel {

// Saves the state of all chains from time to time, after the samples up to there.
class CheckpointStep : public RunService {
 public:
  // `steps` is null outside of stepping-stone runs.
  CheckpointStep(const ActiveRun& run, RunFiles& files, const SteppingStones* steps)
      : run_(run), files_(files), steps_(steps) {}

  bool IsDue(int generation) const override;
  Status Run(int generation) override;
  Checks ErrorChecks() const override {
    return {"Error before printing checkpoint\n", "Error in printing checkpoint\n"};
  }

 private:
  const ActiveRun& run_;
  RunFiles& files_;
  const SteppingStones* steps_;
  std::vector<std::string> analysisNotes_;  // the same at every checkpoint
};

}  // namespace kestrel

#pragma once

#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/mcmc/diagnostic_step.hpp"
#include "kestrel/mcmc/run_loop.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/samples/output_files.hpp"
#include "kestrel/samples/sample_columns.hpp"

namespace kestrel {

// Writes the state of each run's cold chain, and shows its trees to the diagnostics.
class SampleStep : public RunService {
 public:
  SampleStep(const ActiveRun& run, RunFiles& files, SampledSplits& splits);

  Status Begin() override;
  bool IsDue(int generation) const override;
  Status Run(int generation) override;
  Checks ErrorChecks() const override { return {"Aborting run.\n", "Aborting run.\n"}; }

 private:
  Status SampleRun(int run, int generation);

  const ActiveRun& run_;
  RunFiles& files_;
  SampledSplits& splits_;
  std::vector<SampleColumns> columns_;
  std::vector<const Param*> trees_;  // that have files
};

}  // namespace kestrel

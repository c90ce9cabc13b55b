#pragma once

#include <string>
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
  struct RunSample {
    std::string row;
    std::vector<std::string> trees;
  };
  // All processes take part; process 0 gets the sample.
  Status Take(int run, int generation, RunSample& sample) const;
  Status Write(int run, int generation, const RunSample& sample);

  const ActiveRun& run_;
  RunFiles& files_;
  SampledSplits& splits_;
  std::vector<SampleColumns> columns_;
  std::vector<const Param*> trees_;  // that have files
};

}  // namespace kestrel

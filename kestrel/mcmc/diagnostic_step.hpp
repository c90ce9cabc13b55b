#pragma once

#include <optional>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/mcmc/run_loop.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// The splits in the sampled trees of all runs. Process 0 counts them.
class SampledSplits {
 public:
  SampledSplits() = default;
  virtual ~SampledSplits() = default;
  SampledSplits(const SampledSplits&) = delete;
  SampledSplits& operator=(const SampledSplits&) = delete;

  // Counts a tree of the run's latest sample, given as its line in the file. Trees without a
  // topology of their own don't count.
  virtual Status AddTree(int run, const Param& param, const std::string& line) = 0;
  // Counts the samples that an appended run has taken over into its files.
  virtual Status AddEarlierSamples() = 0;
  virtual int NumSamples() const = 0;  // taken from each run so far, removed ones included
  // Takes samples out of the counts, the first one being number 1.
  virtual Status RemoveSamples(int from, int to) = 0;
  // How much the frequencies of splits differ between the runs, for each topology; nothing where no
  // split reaches the minimum frequency. Each run has numSamples samples in the counts.
  virtual std::vector<std::optional<KesFlt>> Deviations(int numSamples) = 0;
  // The same between two runs, at the time of the last call of Deviations.
  virtual std::optional<KesFlt> Deviation(int topology, int run, int otherRun) const = 0;
  // The largest of the topologies' average deviations at that time.
  virtual std::optional<KesFlt> LargestAverage() const = 0;
  virtual void PrintComparisons() = 0;  // of every two runs
};

bool IsDiagnosticGeneration(const ActiveRun& run, int generation);

// Compares the runs, leaving out their burn-in, and tells the user and the stop rule.
class DiagnosticStep : public RunService {
 public:
  DiagnosticStep(ActiveRun& run, SampledSplits& splits) : run_(run), splits_(splits) {}

  bool IsDue(int generation) const override;
  Status Run(int generation) override;
  Checks ErrorChecks() const override { return {nullptr, "Aborting run.\n"}; }

  // A stepping-stone run has a burn-in at the start of each step, during which nothing is compared.
  // When it has ended, only the samples since then count.
  void BeginBurnin() { isInBurnin_ = YES; }
  Status EndBurnin(int numSamplesSince);

  // Of the last comparison, -1 for nothing. On process 0.
  const std::vector<KesFlt>& LastDeviations() const { return lastDeviations_; }

 private:
  Status RemoveUpTo(int sample);
  Status Compare(int generation);

  ActiveRun& run_;
  SampledSplits& splits_;
  int numRemoved_ = 0;
  bool isInBurnin_ = NO;
  std::vector<KesFlt> lastDeviations_;
};

}  // namespace kestrel

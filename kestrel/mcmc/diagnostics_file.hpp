#pragma once

#include <functional>
#include <string>
#include <vector>

#include "kestrel/mcmc/diagnostic_step.hpp"
#include "kestrel/mcmc/run_loop.hpp"
#include "kestrel/samples/sample_file.hpp"

namespace kestrel {

// Keeps a record of how well the chains move: a line for each diagnostic generation.
class DiagnosticsFile : public RunService {
 public:
  DiagnosticsFile(ActiveRun& run, const DiagnosticStep& diagnostics, const SampledSplits& splits,
                  SampleFile& file);

  Status Begin() override;
  // Of an appended run: new headings where those in the file don't fit, as with more chains.
  Status Continue();
  bool IsDue(int generation) const override { return IsDiagnosticGeneration(run_, generation); }
  Status Run(int generation) override;
  Checks ErrorChecks() const override { return {nullptr, "Aborting run.\n"}; }

 private:
  // Header and lines walk the same list, so they always fit.
  struct Column {
    std::string name;
    std::function<std::string()> value;
  };

  std::string Header() const;
  void AddMoves(int chainId, const std::string& suffix);
  void AddSwaps(int run);
  void AddDeviations();

  ActiveRun& run_;
  const DiagnosticStep& diagnostics_;
  const SampledSplits& splits_;
  SampleFile& file_;
  std::vector<Column> columns_;
};

}  // namespace kestrel

#pragma once

#include <memory>
#include <vector>

#include "kestrel/mcmc/diagnostic_step.hpp"
#include "kestrel/mcmc/run_loop.hpp"
#include "kestrel/samples/output_files.hpp"

namespace kestrel {

// Leads the chains of a stepping-stone run from step to step and sums up what the steps contribute
// to the marginal likelihoods.
class SteppingStones : public RunService {
 public:
  // For an appended run: how many steps were finished, and what their files say.
  virtual int NumFinishedSteps() const = 0;
  virtual Status TakeOver(const EarlierResults& results) = 0;

  // For each run, ln of what the current step has summed up so far.
  virtual std::vector<KesFlt> StepSums() const = 0;
  virtual void PrintMarginalLikelihoods() = 0;  // after the run
};

// Plans the steps, which changes the number of generations, and sets the power of the first one. An
// appended run goes on with the sums of its checkpoint. None after a message.
std::unique_ptr<SteppingStones> PlanSteps(ActiveRun& run, DiagnosticStep& diagnostics,
                                          RunFiles& files, const std::vector<KesFlt>& stepSums);

}  // namespace kestrel

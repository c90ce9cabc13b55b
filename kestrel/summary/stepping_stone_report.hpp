#pragma once

#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/summary/run_samples.hpp"

namespace kestrel {

// How the rows of a stepping-stone run are cut: the initial burn-in, then steps of equal length.
struct Steps {
  int initial = 0;  // rows, generation 0 included
  int count = 0;
  int length = 0;  // rows of a step
  int burnin = 0;  // rows left out at the start of each step

  int Start(int step) const { return initial + (step - 1) * length; }  // steps count from 1
};
Status CutIntoSteps(int numRows, Steps& steps);  // as the run's settings say; ERROR after a message

// Share of a step in the log marginal likelihood: ln of the mean of exp(power * lnL).
KesFlt StepContribution(std::span<const KesFlt> lnL, KesFlt power);

class SteppingStoneReport {
 public:
  SteppingStoneReport(const RunSamples& runs, const Steps& steps) : runs_(runs), steps_(steps) {}

  void PrintIntroduction() const;
  void PrintTable(bool withPercentage) const;  // contributions of the steps and their sums
  Status PlotStep() const;                     // ERROR after a message when there is no such step
  void PlotJoined() const;

 private:
  KesFlt Contribution(int run, int step) const;
  std::vector<KesFlt> JoinedSteps(int run) const;  // behind the step's burn-in

  const RunSamples& runs_;
  const Steps& steps_;
};

}  // namespace kestrel

#pragma once

namespace kestrel {

// When the steps of a stepping-stone run begin and end, in generations.
struct StepSchedule {
  int initial = 0;  // burn-in before the first step
  int length = 0;   // of a step
  int burnin = 0;   // at the start of each step

  int EndOf(int step) const { return initial + step * length; }  // steps count from 1
};

// As the settings plan it while an ss command runs. Every step has the same number of samples.
StepSchedule MakeSchedule();

}  // namespace kestrel

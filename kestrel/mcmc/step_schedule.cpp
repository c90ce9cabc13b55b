/*
 * Plans the steps in whole samples first and turns them into generations last.
 */
#include "kestrel/mcmc/step_schedule.hpp"

#include <algorithm>

#include "kestrel/records/run_settings.hpp"

namespace kestrel {

StepSchedule MakeSchedule() {
  const int sampleFreq = chainParams.sampleFreq;
  const int initial = sampleFreq * chainParams.burninSS;
  // With 1100 generations, a frequency of 10, 5 burn-in samples and 4 steps: 1050 / 4 = 262, and
  // 262 / 10 = 26 samples.
  const int samples = (chainParams.numGen - initial) / chainParams.numStepsSS / sampleFreq;
  const int burnin = chainParams.stepRelativeBurninSS
                         ? static_cast<int>(samples * chainParams.burninFrac)
                         : std::min(chainParams.burnin, samples);
  return {initial, samples * sampleFreq, burnin * sampleFreq};
}

}  // namespace kestrel

#include "kestrel/mcmc/step_powers.hpp"

#include "kestrel/numerics/special_functions.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

// The power that lies so many steps above the prior.
KesFlt PowerAt(int height) {
  const int count = chainParams.numStepsSS;
  if (height == 0) return 0.0;
  if (height == count) return 1.0;
  return BetaQuantile(chainParams.alphaSS, 1.0, height / static_cast<KesFlt>(count));
}

}  // namespace

StepPower PowerOfStep(int step) {
  const int height = chainParams.startFromPriorSS ? step - 1 : chainParams.numStepsSS - step;
  const KesFlt power = PowerAt(height);
  return {power, PowerAt(height + 1) - power};
}

}  // namespace kestrel

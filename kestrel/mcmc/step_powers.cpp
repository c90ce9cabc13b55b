#include "kestrel/mcmc/step_powers.hpp"

#include "kestrel/numerics/special_functions.hpp"

namespace kestrel {
namespace {

// The power that lies so many steps above the prior.
KesFlt PowerAt(int height, const ChainParams& plan) {
  const int count = plan.numStepsSS;
  if (height == 0) return 0.0;
  if (height == count) return 1.0;
  return BetaQuantile(plan.alphaSS, 1.0, height / static_cast<KesFlt>(count));
}

}  // namespace

StepPower PowerOfStep(int step, const ChainParams& plan) {
  const int height = plan.startFromPriorSS ? step - 1 : plan.numStepsSS - step;
  const KesFlt power = PowerAt(height, plan);
  return {power, PowerAt(height + 1, plan) - power};
}

}  // namespace kestrel

#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {

// A step of a stepping-stone run, as settings plan it. Steps count from 1.
struct StepPower {
  KesFlt power = 0.0;       // of the likelihood, while the chains sample
  KesFlt difference = 0.0;  // to the next higher power: the step estimates what lies between them
};
StepPower PowerOfStep(int step, const ChainParams& plan = chainParams);

}  // namespace kestrel

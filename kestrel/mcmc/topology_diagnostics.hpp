#pragma once

#include <memory>

#include "kestrel/mcmc/diagnostic_step.hpp"

namespace kestrel {

// For a run that starts.
std::unique_ptr<SampledSplits> MakeSampledSplits();

}  // namespace kestrel

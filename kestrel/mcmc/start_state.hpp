#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/samples/checkpoint.hpp"

namespace kestrel {

// Where the chains of a run begin, as the run's settings say: at their present state, at new start
// values, or where an earlier run stood at its checkpoint, which `earlier` then describes. ERROR
// after a message.
Status SetStartState(Seed& seed, CheckPointInfo& earlier);

}  // namespace kestrel

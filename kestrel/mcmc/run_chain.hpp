#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/samples/checkpoint.hpp"

namespace kestrel {

// Runs the chains from their current states, with all files and reports. An appended run goes on
// where the earlier one stood. ERROR after a message.
Status RunChain(const CheckPointInfo& earlier, Seed& seed);

}  // namespace kestrel

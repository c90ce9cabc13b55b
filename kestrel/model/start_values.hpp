#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"

namespace kestrel {

void AllocateNormalParams();  // rows for the values of all parameters, all zero

// Start values of all that aren't trees, copy 0 of chains fromChain up to toChain. Those that the
// user has given can be kept. ERROR after a message.
Status FillNormalParams(Seed& seed, int fromChain, int toChain, bool keepGiven = NO);

}  // namespace kestrel

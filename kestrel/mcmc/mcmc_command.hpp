#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

// The mcmc and ss commands.
Status DoMcmc();
Status DoSs();

}  // namespace kestrel

#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

// Site weights, parsimony sets and engines of all divisions for a run with the chains of this
// process. ERROR after a message. Needs usedMoves.
Status SetUpLikelihoods();
void FreeLikelihoods();

}  // namespace kestrel

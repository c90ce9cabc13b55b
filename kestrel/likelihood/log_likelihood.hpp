#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

// ln likelihood of a local chain's current state: the engines whose divisions are touched compute
// it anew, the others give their last value. 0 when the run leaves the data out.
KesFlt LogLike(int chain);

// The same state under the site weights of another position in the run.
KesFlt LogLikeWithWeights(int chain, int weightRow);

// End a try, after LogLike or without it.
void AcceptLikelihoods(int chain);
void ResetFlips(int chain);  // back to the values before the try

}  // namespace kestrel

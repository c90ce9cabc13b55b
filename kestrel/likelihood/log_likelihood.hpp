#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/records/chain_state.hpp"

namespace kestrel {

// ln likelihood of the current state in a slot, under the site weights of a position in the run:
// the engines whose divisions are touched compute it anew, the others give their last value. 0 when
// the run leaves the data out.
KesFlt LogLike(const ChainState& state, int weightRow);

// The same state under the site weights of another position. Changes nothing.
KesFlt LogLikeWithWeights(const ChainState& state, int weightRow);

// End a try, after LogLike or without it.
void AcceptLikelihoods();
void ResetFlips();  // back to the values before the try

}  // namespace kestrel

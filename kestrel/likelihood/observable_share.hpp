#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/records/chain_state.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {

// The probability that a binary character shows a pattern that the coding of the division can
// contain. Exact for shares of any size, where 1 minus the other patterns is nothing but rounding.
KesFlt ObservableShare(const ModelInfo& info, const ChainState& state);

}  // namespace kestrel

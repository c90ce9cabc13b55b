#pragma once

#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/chain_state.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// ln of the prior density of one parameter, given all others in the state. Proposals count their
// ratios in the same measure: ratios and rates as such, Tratio as its proportion, node depths at a
// fixed clock rate, rate events by their distance from the node.
KesFlt LnPriorTerm(const Param& param, const ChainState& state);

// The parameters whose terms read the value, or the tree, of this one; it is among them.
std::vector<int> PriorReaders(const Param& param);

}  // namespace kestrel

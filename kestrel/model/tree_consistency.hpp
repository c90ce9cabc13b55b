#pragma once

#include "kestrel/records/chain_state.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// Everything that must hold for the tree of a topology, of branch lengths or of species: locks,
// lengths, depths, ages, effective lengths of relaxed clocks. Says what doesn't. For tests and for
// debugging.
bool IsTreeConsistent(const Param& param, const ChainState& state);

}  // namespace kestrel

#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// The trees of all branch lengths follow the topology and get start lengths, relaxed clocks
// included. ERROR after a message.
Status FillTopologySubParams(const Param& topology, int chain, Seed& seed);

// The relaxed clocks of the branch lengths become strict.
void FillBrlensSubParams(const Param& brlens, int chain);

}  // namespace kestrel

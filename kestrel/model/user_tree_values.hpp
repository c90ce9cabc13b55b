#pragma once

#include <string_view>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/poly_tree.hpp"

namespace kestrel {

// The user tree with this name, or with the only name that starts so. ERROR after a message.
Status GetUserTreeFromName(int& index, std::string_view name);

// A copy for the chains: the included taxa only, polytomies resolved at random. Null after a
// message.
PolyTreePtr ResolvedUserTree(int index, Seed& seed);

// The population sizes that a species tree carries.
Status SetPopSizeParam(const Param& popSize, int chain, int state, const PolyTree& tree);

}  // namespace kestrel

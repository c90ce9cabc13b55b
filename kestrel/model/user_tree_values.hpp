#pragma once

#include <string_view>

#include "kestrel/base/types.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/poly_tree.hpp"

namespace kestrel {

// The user tree with this very name; else the only one whose name differs in case, or starts so.
// ERROR after a message.
Status GetUserTreeFromName(int& index, std::string_view name);

// A copy of a user tree with the included taxa only. Null after a message.
PolyTreePtr PrunedUserTree(int index);

// The population sizes that a species tree carries.
Status SetPopSizeParam(const Param& popSize, int chain, const PolyTree& tree);

}  // namespace kestrel

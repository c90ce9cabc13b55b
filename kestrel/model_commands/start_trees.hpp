#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// Whether a parameter starts from a tree: topologies, branch lengths and what hangs on them.
bool StartsFromTree(const Param& param);

// Sets copy 0 of a chain from the user tree. What depends on the parameter gets start values anew.
// ERROR after a message.
Status SetStartTree(const Param& param, int userTreeIndex, int chain);

}  // namespace kestrel

#pragma once

#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// Links the parameters that share a tree and makes the trees of all chains. ERROR after a message.
Status AllocateTreeParams();

// Both copies of all trees for chains fromChain up to toChain, without links yet.
void MakeChainTrees(int fromChain, int toChain);

// The name of a chain's tree, by which startvals finds it in a checkpoint.
std::string TreeName(int treeIndex, int chain);

// The trees that have a .t file of their own, in the order of the parameter table.
std::vector<const Param*> PrintedTrees();

}  // namespace kestrel

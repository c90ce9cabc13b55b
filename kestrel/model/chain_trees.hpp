#pragma once

#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// Links the parameters that share a tree and makes the trees of all chains. ERROR after a message.
Status AllocateTreeParams();

// Both copies of a parameter's tree for chains fromChain up to toChain, without links yet. A rooted
// tree is a clock tree.
void InitializeChainTrees(const Param& param, int fromChain, int toChain, bool isRooted);

// The name of a chain's tree, by which startvals finds it in a checkpoint.
std::string TreeName(int treeIndex, int chain);

// The trees that have a .t file of their own, in the order of the parameter table.
std::vector<const Param*> PrintedTrees();

}  // namespace kestrel

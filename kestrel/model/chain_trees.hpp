#pragma once

#include <string_view>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/poly_tree.hpp"

namespace kestrel {

Status AllocateTreeParams();  // links tree parameters and makes the chains' trees

// Chains fromChain up to toChain, copy 0.
void InitializeChainTrees(Param& param, int fromChain, int toChain, bool isRooted);
Status FillTreeParams(Seed& seed, int fromChain, int toChain);

// What hangs on a topology, or on branch lengths, follows its tree.
Status FillTopologySubParams(const Param& topology, int chain, int state, Seed& seed);
Status FillBrlensSubParams(const Param& brlens, int chain, int state);
Status SetPopSizeParam(const Param& popSize, int chain, int state, const PolyTree& tree);
void InitializeTreeCalibrations(BinaryTree& tree);

// The user tree with this name, or with the only name that starts so.
Status GetUserTreeFromName(int& index, std::string_view name);

}  // namespace kestrel

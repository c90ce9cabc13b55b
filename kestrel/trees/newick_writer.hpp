#pragma once

#include <cstdio>
#include <string>

#include "kestrel/records/chain_state.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// All start from the root's child and name the tips by number, from 1. The state gives the values
// that stand in comments.
std::string TreeText(const Param& param, const ChainState& state, const TreeNode* node,
                     bool showBrlens, bool isRooted);
// With every relaxed-clock value, for checkpoints; printAll adds the events themselves.
std::string EventTreeText(const TreeNode* node, const ChainState& state, const Param& param,
                          bool printAll);
void WriteEventTree(const TreeNode* node, const ChainState& state,
                    const Param& param);  // on standard output
void WriteEvolTree(const TreeNode* node, const ChainState& state,
                   const Param& param);  // on standard output
void WriteTopologyToFile(std::FILE* file, const TreeNode* node, bool isRooted);

}  // namespace kestrel

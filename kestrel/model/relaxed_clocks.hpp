#pragma once

#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// Effective branch lengths of the subtree below `node`, whose upper end has the rate baseRate.
void UpdateCppEvolLength(std::span<const BranchEvents> events, std::span<KesFlt> effectiveLengths,
                         const TreeNode* node, KesFlt baseRate);
void UpdateCppEvolLengths(const Param& param, const TreeNode* node, int chain, int state);
void UpdateTK02EvolLengths(const Param& param, const BinaryTree& tree, int chain, int state);
void UpdateIgrBranchRates(const Param& param, const BinaryTree& tree, int chain, int state);

// Takes the values that a user tree carries under the parameter's name.
void SetRelaxedClockParam(const Param& param, int chain, int state, PolyTree& tree);

}  // namespace kestrel

#pragma once

#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/model/chain_copies.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// The parameter is a relaxed clock: its sub-values are the effective branch lengths, by node index.
bool HasEffectiveLengths(const Param& param);

// Effective branch lengths of the subtree below `node`, whose upper end has the rate baseRate.
void UpdateCppEvolLength(std::span<const BranchEvents> events, std::span<KesFlt> effectiveLengths,
                         const TreeNode* node, KesFlt baseRate);
// The same from the node on, with the rate that the events above it make.
void UpdateCppEvolLengths(const Param& param, const TreeNode* node, EditableState& state);
void UpdateTK02EvolLengths(const Param& param, EditableState& state);
void UpdateIgrBranchRates(const Param& param, EditableState& state);

// Takes the values that a user tree carries under the parameter's name, if it does. Both trees have
// the same topology.
void SetRelaxedClockParam(const Param& param, int chain, PolyTree& tree);

}  // namespace kestrel

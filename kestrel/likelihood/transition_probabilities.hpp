#pragma once

#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/records/chain_state.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// Fills the matrices of the branch above `node`, one for each category: row is the state at the
// upper end. `cijk` holds the division's eigen systems one after another.
using TiProbsKernel = void (*)(const TreeNode& node, const ModelInfo& info, const ChainState& state,
                               std::span<const KesFlt> cijk, std::span<CondLikeFlt> tiProbs);

void TiProbs_Fels(const TreeNode& node, const ModelInfo& info, const ChainState& state,
                  std::span<const KesFlt> cijk, std::span<CondLikeFlt> tiProbs);
void TiProbs_Hky(const TreeNode& node, const ModelInfo& info, const ChainState& state,
                 std::span<const KesFlt> cijk, std::span<CondLikeFlt> tiProbs);
void TiProbs_Gen(const TreeNode& node, const ModelInfo& info, const ChainState& state,
                 std::span<const KesFlt> cijk, std::span<CondLikeFlt> tiProbs);
void TiProbs_GenCov(const TreeNode& node, const ModelInfo& info, const ChainState& state,
                    std::span<const KesFlt> cijk, std::span<CondLikeFlt> tiProbs);
void TiProbs_Res(const TreeNode& node, const ModelInfo& info, const ChainState& state,
                 std::span<const KesFlt> cijk, std::span<CondLikeFlt> tiProbs);
void TiProbs_Std(const TreeNode& node, const ModelInfo& info, const ChainState& state,
                 std::span<const KesFlt> cijk, std::span<CondLikeFlt> tiProbs);

// The rates of the gamma categories.
std::span<const KesFlt> CategoryRates(const ModelInfo& info, const ChainState& state);

// What the branch counts for: its own length or the effective one of a relaxed clock, in
// nucleotides, doublets or codons of the division, between the smallest and the largest length.
KesFlt BranchLengthFor(const TreeNode& node, const ModelInfo& info, const ChainState& state);

}  // namespace kestrel

/*
 * Proposes new branch lengths by scaling one branch, all branches, a pair of adjoining branches or
 * the node depths of a clock tree. Each move edits the tree of the attempted state, records the
 * log of its proposal ratio, and relies on the allowed range either to bound the draw or to abort
 * the move. The range and the single-branch step are shared with other moves on unrooted trees.
 */
#include "kestrel/moves/branch_lengths.hpp"

#include <algorithm>
#include <cmath>
#include <span>

#include "kestrel/model/parameter_types.hpp"
#include "kestrel/moves/clock_steps.hpp"
#include "kestrel/moves/relaxed_lengths.hpp"
#include "kestrel/moves/value_steps.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/clock_trees.hpp"

namespace kestrel {

BranchRange AllowedLengths(const Param& brlens) {
  if (brlens.paramId != kBrlensUniform) return {};
  const auto& [min, max] = modelParams[brlens.relParts[0]].brlensUni;
  // The lower end is raised to the general minimum, so a uniform prior that starts at 0 still
  // allows no zero length, whose logarithm could not be taken.
  return {std::max(min, kMinBranchLength), max};
}

void MultiplyLength(KesFlt& length, KesFlt lambda, const BranchRange& range, Try& attempt) {
  const KesFlt former = length;
  length = Multiply(former, lambda, range.min, range.max, attempt.seed);
  // Adds to the ratio instead of setting it, so a move can combine this step with another. The
  // ratio uses the length after Multiply has applied the range.
  attempt.lnProposalRatio += std::log(length / former);
}

void Move_BrLen(Try& attempt) {
  const std::span<TreeNode* const> branches = NodesWithBranch(attempt.now.Edit(attempt.param));
  TreeNode& node = *branches[RandomIndex(static_cast<int>(branches.size()), attempt.seed)];
  MultiplyLength(node.length, attempt.tuning[0], AllowedLengths(attempt.param), attempt);
}

void Move_TreeLen(Try& attempt) {
  const std::span<TreeNode* const> branches = NodesWithBranch(attempt.now.Edit(attempt.param));
  const BranchRange range = AllowedLengths(attempt.param);
  // The factor is symmetric on the log scale: a tuning of 1 gives factors from about 0.61 to 1.65.
  const KesFlt lnFactor = attempt.tuning[0] * (RandomNumber(attempt.seed) - 0.5);
  const KesFlt factor = std::exp(lnFactor);
  for (TreeNode* node : branches) {
    node->length *= factor;
    // One factor applies to all branches, so a single length cannot be brought back into the
    // range; the whole move is given up.
    if (!range.Holds(node->length)) attempt.abortMove = YES;
  }
  // Every branch contributes the same log factor: three branches and a log factor of 0.2 give 0.6.
  attempt.lnProposalRatio = static_cast<KesFlt>(branches.size()) * lnFactor;
}

void Move_NodeSlider(Try& attempt) {
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  const BranchRange range = AllowedLengths(attempt.param);
  TreeNode& upper = *tree.intDownPass[RandomIndex(tree.nIntNodes, attempt.seed)];
  TreeNode& lower = RandomNumber(attempt.seed) >= 0.5 ? *upper.right : *upper.left;
  // Of two branches of a given sum, the lower one can have any length from `shortest` on.
  const auto shortest = [&range](KesFlt sum) { return std::max(sum - range.max, range.min); };
  // With a range of 1 to 10 and a sum of 12, the lower branch can have 2 to 10, so the room is 8.
  const auto room = [&range, shortest](KesFlt sum) {
    return std::min(sum - range.min, range.max) - shortest(sum);
  };

  const KesFlt oldSum = upper.length + lower.length;
  // The limits are doubled because the sum must leave both branches within the range.
  const KesFlt sum =
      Multiply(oldSum, attempt.tuning[0], 2.0 * range.min, 2.0 * range.max, attempt.seed);
  lower.length = shortest(sum) + RandomNumber(attempt.seed) * room(sum);
  upper.length = sum - lower.length;
  // The first term belongs to the scaling of the sum. The second corrects for the uniform split,
  // whose density is one over the room for that sum.
  attempt.lnProposalRatio = std::log(sum / oldSum) + std::log(room(sum) / room(oldSum));
}

void Move_TreeStretch(Try& attempt) {
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  const KesFlt clockRate = attempt.now.Value(ModelOf(attempt.param).clockRateParam, 1.0);
  const KesFlt lnFactor = attempt.tuning[0] * (RandomNumber(attempt.seed) - 0.5);
  const KesFlt factor = std::exp(lnFactor);
  int stretched = 0;
  for (TreeNode* node : tree.allDownPass) {
    if (node == tree.root || !HasFreeDepth(*node, attempt.param)) continue;
    node->nodeDepth *= factor;
    ++stretched;
    if (!node->isDated) continue;
    const Range ages = AllowedAges(*node->calib);
    // Depths are ages times the clock rate, so the depth is divided by the rate before it is
    // compared with the calibration.
    const KesFlt age = node->nodeDepth / clockRate;
    if (age < ages.min || age > ages.max) attempt.abortMove = YES;
  }
  SetClockBrlens(tree);
  const auto fits = [](const TreeNode* node) { return BranchRange().Holds(node->length); };
  // Nodes without a free depth stay where they are, so a stretched neighbour can come too close to
  // them or even pass them.
  if (attempt.abortMove || !std::ranges::all_of(NodesWithBranch(tree), fits)) {
    attempt.abortMove = YES;
    return;
  }
  // Just the nodes that were moved count, since the others were not scaled.
  attempt.lnProposalRatio = stretched * lnFactor;
  KeepBranchRates(attempt, attempt.param);
}

}  // namespace kestrel

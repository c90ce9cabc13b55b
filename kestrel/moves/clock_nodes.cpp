/*
 * Changes node depths in a clock tree, either of one node within its limits or of two adjoining
 * nodes together with the grouping of the three subtrees below them. The second move picks a node
 * with an inner branch and collects its surroundings; a locked node keeps its clade and just has
 * its depths redrawn, while another may be regrouped. Lengths that come out too short abort the
 * move at the end.
 */
#include "kestrel/moves/clock_nodes.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <tuple>
#include <utility>

#include "kestrel/moves/clock_steps.hpp"
#include "kestrel/moves/cut_branch.hpp"
#include "kestrel/moves/node_choice.hpp"
#include "kestrel/moves/relaxed_lengths.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/links.hpp"

namespace kestrel {
namespace {

constexpr KesFlt kMaxRootDepth = 1000.0;

// The depths that a node can have between its neighbours and within its calibration.
Range AllowedDepths(const TreeNode& node, KesFlt clockRate) {
  // The topmost dividing node hangs below tree.root, so its ancestor has none itself. It has no
  // neighbour above to limit it and takes the constant instead.
  const bool isRoot = node.anc->anc == nullptr;
  Range depths = {0.0, isRoot ? kMaxRootDepth : node.anc->nodeDepth - kMinBranchLength};
  if (node.left != nullptr) {
    depths.min = std::max(node.left->nodeDepth, node.right->nodeDepth) + kMinBranchLength;
  }
  if (!node.isDated) return depths;
  const Range ages = AllowedAges(*node.calib);
  // The calibration is in ages and is turned into depths: ages of 0.5 to 2 at a clock rate of 0.1
  // give 0.05 to 0.2. The result can be empty, with the minimum above the maximum, which the
  // caller has to check.
  return {std::max(depths.min, ages.min * clockRate), std::min(depths.max, ages.max * clockRate)};
}

KesFlt DrawDepth(KesFlt min, KesFlt max, Seed& seed) {
  return min + RandomNumber(seed) * (max - min);
}

// Two nodes in a row and the three subtrees below them.
struct Neighbourhood {
  TreeNode& lower;
  TreeNode& upper;
  std::array<TreeNode*, 3> subtrees;  // the oldest first

  explicit Neighbourhood(TreeNode& node)
      : lower(node), upper(*node.anc), subtrees{node.left, node.right, &Sibling(node)} {
    // The order is fixed here, before any depth changes or subtrees trade places, and Regroup
    // depends on it.
    std::ranges::sort(subtrees, std::ranges::greater(), &TreeNode::nodeDepth);
  }
  bool IsUpperFree() const { return !upper.isDated && HasInnerBranch(&upper); }
  bool HasLengths() const {
    const auto hasLength = [](const TreeNode* node) { return node->length >= kMinBranchLength; };
    return hasLength(&lower) && (!HasInnerBranch(&upper) || hasLength(&upper)) &&
           std::ranges::all_of(subtrees, hasLength);
  }
};

// The clade of the lower node stays.
void MoveNodes(const Neighbourhood& nodes, Try& attempt) {
  auto& [lower, upper, subtrees] = nodes;
  const KesFlt oldestBelow = std::max(lower.left->nodeDepth, lower.right->nodeDepth);
  const KesFlt formerRoom = upper.nodeDepth - oldestBelow;
  if (nodes.IsUpperFree()) {
    // An undated lower node is redrawn afterwards, so it does not hold the upper one back; just
    // its own children do.
    const KesFlt lowest = lower.isDated ? lower.nodeDepth : oldestBelow;
    SetDepth(upper, DrawDepth(std::max(lowest, Sibling(lower).nodeDepth), upper.anc->nodeDepth,
                              attempt.seed));
  }
  // The range for the upper node does not depend on its former depth, so without a draw for the
  // lower node the ratio needs no change.
  if (lower.isDated) return;
  SetDepth(lower, DrawDepth(oldestBelow, upper.nodeDepth, attempt.seed));
  // The lower depth is uniform below the new upper node. If the room above its children grows from
  // 1 to 2, the ratio is ln 2.
  attempt.lnProposalRatio = std::log((upper.nodeDepth - oldestBelow) / formerRoom);
}

// Any two of the three subtrees can be joined first, unless the third is too old for that.
void Regroup(const Neighbourhood& nodes, Try& attempt) {
  auto& [lower, upper, subtrees] = nodes;
  const KesFlt oldest = subtrees[0]->nodeDepth;
  const KesFlt second = subtrees[1]->nodeDepth;
  // Must be read before SetDepth changes the lower node.
  const bool hadChoice = lower.nodeDepth > oldest;
  KesFlt upperDepth = upper.nodeDepth;
  KesFlt lowerDepth = 0.0;
  if (nodes.IsUpperFree()) {
    const KesFlt top = upper.anc->nodeDepth;
    // The smaller draw goes to the lower node. One draw starts at the oldest subtree, so the
    // larger of the two is high enough for the upper node.
    std::tie(lowerDepth, upperDepth) = std::pair(
        std::minmax({DrawDepth(second, top, attempt.seed), DrawDepth(oldest, top, attempt.seed)}));
  } else {
    lowerDepth = DrawDepth(second, upperDepth, attempt.seed);
  }
  const bool hasChoice = lowerDepth > oldest;
  // If the lower node is not above the oldest subtree, that subtree cannot be below it and has to
  // join last.
  TreeNode* last = subtrees[hasChoice ? RandomIndex(3, attempt.seed) : 0];
  if (last->anc == &lower) Exchange(*last, Sibling(lower));
  SetDepth(upper, upperDepth);
  SetDepth(lower, lowerDepth);
  // Two free depths can come in either order when both are above all subtrees.
  const KesFlt lnChoices = std::log(nodes.IsUpperFree() ? 1.5 : 3.0);
  // Three groupings are possible above the oldest subtree and one below it. Two orders of the
  // draws double the density there, which leaves 3/2. Gaining the choice adds the logarithm,
  // losing it subtracts the same, and no change gives 0.
  attempt.lnProposalRatio = lnChoices * (static_cast<int>(hasChoice) - static_cast<int>(hadChoice));
}

}  // namespace

void Move_NodeSliderClock(Try& attempt) {
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  const KesFlt clockRate =
      attempt.now.Value(modelSettings[attempt.param.relParts[0]].clockRateParam, 1.0);
  const auto isFree = [&](const TreeNode* node) {
    return node != tree.root && HasFreeDepth(*node, attempt.param);
  };
  TreeNode* node = RandomNode(tree.allDownPass, isFree, attempt.seed);
  const Range depths = node == nullptr ? Range{0.0, 0.0} : AllowedDepths(*node, clockRate);
  if (depths.max <= depths.min) {
    attempt.abortMove = YES;
    return;
  }
  // The window is no wider than the range, so a step passes a limit by at most half of the range
  // before it is reflected. The step is symmetric and needs no ratio of its own.
  const KesFlt window = std::min(depths.max - depths.min, attempt.tuning[0]);
  const KesFlt depth = node->nodeDepth + (RandomNumber(attempt.seed) - 0.5) * window;
  SetDepth(*node, Reflect(depth, depths.min, depths.max));
  KeepBranchRates(attempt, attempt.param);
}

void Move_LocalClock(Try& attempt) {
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  TreeNode* lower = RandomNode(tree.intDownPass, HasInnerBranch, attempt.seed);
  if (lower == nullptr) {
    attempt.abortMove = YES;
    return;
  }
  const Neighbourhood nodes(*lower);
  if (lower->isLocked) {
    MoveNodes(nodes, attempt);
  } else {
    Regroup(nodes, attempt);
  }
  GetDownPass(tree);
  // The depths were drawn right up to their neighbours, so a branch can be shorter than the
  // minimum.
  attempt.abortMove = !nodes.HasLengths();
}

}  // namespace kestrel

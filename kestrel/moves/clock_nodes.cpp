#include "kestrel/moves/clock_nodes.hpp"

#include <algorithm>

#include "kestrel/moves/clock_steps.hpp"
#include "kestrel/moves/node_choice.hpp"
#include "kestrel/moves/relaxed_lengths.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {
namespace {

constexpr KesFlt kMaxRootDepth = 1000.0;

// The depths that a node can have between its neighbours and within its calibration.
Range AllowedDepths(const TreeNode& node, KesFlt clockRate) {
  const bool isRoot = node.anc->anc == nullptr;
  Range depths = {0.0, isRoot ? kMaxRootDepth : node.anc->nodeDepth - kMinBranchLength};
  if (node.left != nullptr) {
    depths.min = std::max(node.left->nodeDepth, node.right->nodeDepth) + kMinBranchLength;
  }
  if (!node.isDated) return depths;
  const Range ages = AllowedAges(*node.calib);
  return {std::max(depths.min, ages.min * clockRate), std::min(depths.max, ages.max * clockRate)};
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
  const KesFlt window = std::min(depths.max - depths.min, attempt.tuning[0]);
  const KesFlt depth = node->nodeDepth + (RandomNumber(attempt.seed) - 0.5) * window;
  SetDepth(*node, Reflect(depth, depths.min, depths.max));
  if (node->isDated) node->age = node->nodeDepth / clockRate;
  KeepBranchRates(attempt, attempt.param);
}

}  // namespace kestrel

#include "kestrel/moves/tree_process.hpp"

#include <cmath>
#include <limits>
#include <span>

#include "kestrel/model/parameter_types.hpp"
#include "kestrel/moves/branch_lengths.hpp"
#include "kestrel/moves/value_steps.hpp"
#include "kestrel/trees/binary_tree.hpp"

namespace kestrel {
namespace {

Range SpeciationRange(const Param& param) { return BoundsOr({0.0, 1000.0}, PriorOf(param)); }

Range GrowthRange(const Param& param) {
  const Prior prior = PriorOf(param);
  return BoundsOr({prior.Is(kExponential) ? 0.0 : -1e6, 1e6}, prior);
}

// Whether the depths in the parameter's tree are ages times this clock rate.
bool FollowsClock(const Param& param, const Param& clockRate, const ChainState& state) {
  return (param.paramType == PARAM_BRLENS || param.paramType == PARAM_SPECIESTREE) &&
         state.Tree(param).isClock && ModelOf(param).clockRateParam == &clockRate &&
         SettingsOf(param).clockPrior != "Fixed";
}

// Multiplies all depths and lengths. Relaxed clocks keep their effective lengths or their rates.
void ScaleTree(Try& attempt, const Param& param, KesFlt factor) {
  const BinaryTree& tree = attempt.now.Edit(param);
  const std::span branches = NodesWithBranch(tree);
  for (TreeNode* node : branches) {
    node->nodeDepth *= factor;
    node->length *= factor;
    if (!BranchRange().Holds(node->length)) attempt.abortMove = YES;
  }
  tree.root->left->nodeDepth *= factor;
  for (const Param* clock : param.subParams) {
    if (clock->paramType != PARAM_CPPEVENTS) continue;
    // Events keep their places relative to the lengths.
    for (const TreeNode* node : branches) {
      const auto numEvents = attempt.now.Events(*clock)[node->index].size();
      attempt.lnProposalRatio += static_cast<KesFlt>(numEvents) * std::log(factor);
    }
  }
}

}  // namespace

void Move_ClockRateM(Try& attempt) {
  KesFlt& rate = attempt.now.Change(attempt.param).values[0];
  const KesFlt former = rate;
  MultiplyValue(rate, {attempt.param.min, attempt.param.max}, attempt);
  for (const Param& param : params) {
    if (FollowsClock(param, attempt.param, attempt.now)) ScaleTree(attempt, param, rate / former);
  }
}

void Move_Speciation(Try& attempt) {
  SlideValue(attempt.now.Change(attempt.param).values[0], SpeciationRange(attempt.param), attempt);
}

void Move_Speciation_M(Try& attempt) {
  MultiplyValue(attempt.now.Change(attempt.param).values[0], SpeciationRange(attempt.param),
                attempt);
}

void Move_Extinction(Try& attempt) {
  SlideValue(attempt.now.Change(attempt.param).values[0], {0.0, 1.0}, attempt);
}

void Move_PopSizeM(Try& attempt) {
  const std::span<KesFlt> sizes = attempt.now.Change(attempt.param).values;
  KesFlt& size = sizes[RandomIndex(static_cast<int>(sizes.size()), attempt.seed)];
  // Sizes go by the unit of time, which may be a year as well as a substitution per site.
  constexpr Range kAnySize = {1e-25, std::numeric_limits<KesFlt>::infinity()};
  MultiplyValue(size, BoundsOr(kAnySize, PriorOf(attempt.param)), attempt);
}

void Move_Growth(Try& attempt) {
  SlideValue(attempt.now.Change(attempt.param).values[0], GrowthRange(attempt.param), attempt);
}

}  // namespace kestrel

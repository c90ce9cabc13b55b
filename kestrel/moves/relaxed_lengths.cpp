#include "kestrel/moves/relaxed_lengths.hpp"

#include <cmath>
#include <span>
#include <vector>

#include "kestrel/moves/branch_lengths.hpp"

namespace kestrel {
namespace {

struct LengthChange {
  int index;  // of the node below the branch
  KesFlt factor;
};

std::vector<LengthChange> ChangedBranches(const BinaryTree& now, const BinaryTree& before) {
  std::vector<KesFlt> former(before.nodes.size());
  for (const TreeNode* node : before.allDownPass) former[node->index] = node->length;
  std::vector<LengthChange> changes;
  for (const TreeNode* node : std::span(now.allDownPass).first(now.allDownPass.size() - 2)) {
    const KesFlt length = former[node->index];
    if (node->length != length) changes.push_back({node->index, node->length / length});
  }
  return changes;
}

}  // namespace

void KeepBranchRates(Try& attempt, const Param& brlens) {
  if (brlens.subParams.empty()) return;
  const auto changes = ChangedBranches(attempt.now.Tree(brlens), attempt.before.Tree(brlens));
  for (const Param* clock : brlens.subParams) {
    if (clock->paramType == PARAM_CPPEVENTS) {
      const std::span<const BranchEvents> events = attempt.now.Events(*clock);
      for (const auto& [index, factor] : changes) {
        attempt.lnProposalRatio += static_cast<KesFlt>(events[index].size()) * std::log(factor);
      }
    } else if (clock->paramType == PARAM_IGRBRANCHLENS) {
      const std::span<KesFlt> lengths = attempt.now.Change(*clock).subValues;
      for (const auto& [index, factor] : changes) {
        lengths[index] *= factor;
        attempt.lnProposalRatio += std::log(factor);
        if (!BranchRange().Holds(lengths[index])) attempt.abortMove = YES;
      }
    }
  }
}

}  // namespace kestrel

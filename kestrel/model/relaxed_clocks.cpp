#include "kestrel/model/relaxed_clocks.hpp"

#include <vector>

#include "kestrel/records/tree.hpp"

namespace kestrel {
namespace {

std::span<TreeNode* const> Branches(const BinaryTree& tree) {
  return std::span(tree.allDownPass).first(tree.allDownPass.size() - 2);
}

KesFlt ProductOf(const BranchEvents& events) {
  KesFlt product = 1.0;
  for (const CppEvent& event : events) product *= event.rateMult;
  return product;
}

// Mean rate of a branch relative to that at its upper end. An event changes the rate below it.
KesFlt MeanRate(const BranchEvents& events) {
  KesFlt length = 0.0;
  KesFlt position = 0.0;
  for (const CppEvent& event : events) {
    length = (length + event.position - position) * event.rateMult;
    position = event.position;
  }
  return length + 1.0 - position;
}

}  // namespace

void UpdateCppEvolLength(std::span<const BranchEvents> events, std::span<KesFlt> effectiveLengths,
                         const TreeNode* node, KesFlt baseRate) {
  if (node == nullptr) return;
  const BranchEvents& own = events[node->index];
  effectiveLengths[node->index] = baseRate * node->length * MeanRate(own);
  const KesFlt rate = baseRate * ProductOf(own);
  UpdateCppEvolLength(events, effectiveLengths, node->left, rate);
  UpdateCppEvolLength(events, effectiveLengths, node->right, rate);
}

void UpdateCppEvolLengths(const Param& param, const TreeNode* node, ChainState& state) {
  const std::span<const BranchEvents> events = state.Events(param);
  KesFlt baseRate = 1.0;
  for (const TreeNode* p = node->anc; p->anc != nullptr; p = p->anc) {
    baseRate *= ProductOf(events[p->index]);
  }
  UpdateCppEvolLength(events, state.Change(param).subValues, node, baseRate);
}

void UpdateTK02EvolLengths(const Param& param, ChainState& state) {
  const ParamRow row = state.Change(param);
  for (const TreeNode* node : Branches(state.Tree(param))) {
    const KesFlt rate = (row.values[node->index] + row.values[node->anc->index]) / 2.0;
    row.subValues[node->index] = node->length * rate;
  }
}

void UpdateIgrBranchRates(const Param& param, ChainState& state) {
  const ParamRow row = state.Change(param);
  for (const TreeNode* node : Branches(state.Tree(param))) {
    row.values[node->index] = row.subValues[node->index] / node->length;
  }
}

}  // namespace kestrel

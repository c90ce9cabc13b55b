/*
 * Turns the rate variation of relaxed clocks into effective branch lengths, and takes such rates
 * from a tree that a user supplied. For PARAM_CPPEVENTS and PARAM_TK02BRANCHRATES the effective
 * lengths are computed from events or node rates; for PARAM_IGRBRANCHLENS they are what is stored,
 * and the branch rates follow from them. Values are addressed by node index and changed through an
 * EditableState. SetRelaxedClockParam matches the branches of two trees by the tips below them,
 * sets them from the top down and refreshes the derived values at the end.
 */
#include "kestrel/model/relaxed_clocks.hpp"

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "kestrel/model/derived_values.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/polytomous_tree.hpp"
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {
namespace {

KesFlt ProductOf(const BranchEvents& events) {
  KesFlt product = 1.0;
  for (const CppEvent& event : events) product *= event.rateMult;
  return product;
}

// Mean rate of a branch relative to that at its upper end. An event changes the rate below it.
KesFlt MeanRate(const BranchEvents& events) {
  KesFlt length = 0.0;
  KesFlt position = 0.0;
  // Positions count from the lower end of the branch and have to ascend, as each event rescales
  // all that was gathered below it. Events at 0.25 (times 3) and 0.75 (times 0.5) give 0.25 * 3 =
  // 0.75, then (0.75 + 0.5) * 0.5 = 0.625, and with the last quarter 0.875.
  for (const CppEvent& event : events) {
    length = (length + event.position - position) * event.rateMult;
    position = event.position;
  }
  return length + 1.0 - position;
}

template <class Set>
const Set* FindSet(const std::vector<Set>& sets, const std::string& name) {
  const auto found = std::ranges::find(sets, name, &Set::name);
  return found == sets.end() ? nullptr : &*found;
}

// The nodes of a tree by the tips below them.
std::map<BitSet, const PolyNode*> NodesByTips(PolyTree& tree, int numTips) {
  AllocatePolyTreePartitions(tree);
  std::map<BitSet, const PolyNode*> nodes;
  for (const PolyNode* node : tree.allDownPass) {
    const auto tips = node->split.first(WordsInBitSet(numTips));
    nodes[BitSet(tips.begin(), tips.end())] = node;
  }
  return nodes;
}

// Sets the rate of a branch from its mean rate, given those above it.
void SetMeanRate(const Param& param, const ParamRow& row, const TreeNode& node, KesFlt meanRate) {
  const auto allowed = [&param](KesFlt rate) { return std::clamp(rate, param.min, param.max); };
  if (param.paramType == PARAM_TK02BRANCHRATES) {
    // The rate of the branch is the mean of those at its ends, so a mean of 1.5 below an upper
    // rate of 1 needs 2 at the lower end.
    row.values[node.index] = allowed(2.0 * meanRate - row.values[node.anc->index]);
  } else if (param.paramType == PARAM_IGRBRANCHLENS) {
    row.subValues[node.index] = meanRate * node.length;
  } else {
    // One event halfway makes the mean.
    KesFlt upperRate = 1.0;
    for (const TreeNode* p = node.anc; p->anc != nullptr; p = p->anc) {
      upperRate *= ProductOf(row.events[p->index]);
    }
    // The mean is upperRate * (1 + multiplier) / 2: a mean of 3 below an upper rate of 2 needs a
    // multiplier of 2.
    row.events[node.index] = {{0.5, allowed(2.0 * meanRate / upperRate - 1.0)}};
  }
}

}  // namespace

bool HasEffectiveLengths(const Param& param) {
  return param.paramType == PARAM_CPPEVENTS || param.paramType == PARAM_TK02BRANCHRATES ||
         param.paramType == PARAM_IGRBRANCHLENS;
}

void UpdateCppEvolLength(std::span<const BranchEvents> events, std::span<KesFlt> effectiveLengths,
                         const TreeNode* node, KesFlt baseRate) {
  if (node == nullptr) return;
  const BranchEvents& own = events[node->index];
  effectiveLengths[node->index] = baseRate * node->length * MeanRate(own);
  const KesFlt rate = baseRate * ProductOf(own);
  UpdateCppEvolLength(events, effectiveLengths, node->left, rate);
  UpdateCppEvolLength(events, effectiveLengths, node->right, rate);
}

void UpdateCppEvolLengths(const Param& param, const TreeNode* node, EditableState& state) {
  const std::span<const BranchEvents> events = state.Events(param);
  KesFlt baseRate = 1.0;
  // The walk includes the top node and stops at the root. The node itself must have an ancestor.
  for (const TreeNode* p = node->anc; p->anc != nullptr; p = p->anc) {
    baseRate *= ProductOf(events[p->index]);
  }
  UpdateCppEvolLength(events, state.Change(param).subValues, node, baseRate);
}

void UpdateTK02EvolLengths(const Param& param, EditableState& state) {
  const ParamRow row = state.Change(param);
  for (const TreeNode* node : NodesWithBranch(state.Tree(param))) {
    const KesFlt rate = (row.values[node->index] + row.values[node->anc->index]) / 2.0;
    row.subValues[node->index] = node->length * rate;
  }
}

void UpdateIgrBranchRates(const Param& param, EditableState& state) {
  const ParamRow row = state.Change(param);
  for (const TreeNode* node : NodesWithBranch(state.Tree(param))) {
    // The reverse of the other clocks: the effective length is given and the rate derived, so the
    // branch length can't be zero.
    row.values[node->index] = row.subValues[node->index] / node->length;
  }
}

void SetRelaxedClockParam(const Param& param, int chain, PolyTree& tree) {
  const bool hasEvents = param.paramType == PARAM_CPPEVENTS;
  // Events win where the tree has both; without them, lengths are turned into one event per
  // branch.
  const EventSet* events = hasEvents ? FindSet(tree.eSets, param.name) : nullptr;
  const BranchLengthSet* lengths = FindSet(tree.bSets, param.name);
  if (events == nullptr && lengths == nullptr) return;
  EditableState state(chain, 0);
  const ParamRow row = state.Change(param);
  const BinaryTree& clockTree = state.Tree(param);
  const TreeSplits splits(clockTree);
  const auto givenNodes = NodesByTips(tree, NumTips(clockTree));
  // The rates of the top node's children are worked out from its own, so it is set before the
  // loop.
  if (param.paramType == PARAM_TK02BRANCHRATES) row.values[clockTree.root->left->index] = 1.0;
  // Ancestors first: a branch starts with the rate at their lower end.
  const std::span<TreeNode* const> branches = NodesWithBranch(clockTree);
  for (auto p = branches.rbegin(); p != branches.rend(); ++p) {
    const TreeNode& node = **p;
    // Throws when no given node has the same tips, hence the need for equal topologies.
    const PolyNode& given = *givenNodes.at(splits.SideWithout(-1, node));
    if (events != nullptr) {
      row.events[node.index] = events->events[given.index];
    } else {
      const KesFlt length = std::max(given.length, kMinBranchLength);
      SetMeanRate(param, row, node, lengths->effectiveBrLen[given.index] / length);
    }
  }
  RefreshDerived(param, state);
}

}  // namespace kestrel

/*
 * Tests whether a tree in a chain's state agrees with itself and with the parameters that rest on
 * it. Constraints and root indices are checked first, then branch lengths, and for clock trees the
 * node depths, calibrated ages and relaxed clocks. The checks stop at the first mismatch, and
 * nearly all print what they found.
 */
#include "kestrel/model/tree_consistency.hpp"

#include <algorithm>
#include <span>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/model/species_trees.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/clock_trees.hpp"
#include "kestrel/trees/tree_constraints.hpp"

namespace kestrel {
namespace {

// Depths and lengths are worked out along different paths, so rounding may leave them slightly
// apart.
constexpr KesFlt kTolerance = 1e-6;

bool AreClose(KesFlt x, KesFlt y) { return AreDoublesEqual(x, y, kTolerance); }

// The root must have the last index and the node below it the one before: 7 and 6 in a tree of 8
// nodes.
bool HasRootIndices(const BinaryTree& tree) {
  if (tree.root->index != tree.nNodes - 1) {
    KestrelPrint("Problem with root index\n");
    return NO;
  }
  if (tree.root->left->index != tree.nNodes - 2) {
    KestrelPrint("Problem with interior root index\n");
    return NO;
  }
  return YES;
}

// Branches have no lengths under parsimony.
bool HasBranchLengths(const Param& param) {
  // Relies on the ids of the parsimony topologies forming one unbroken range.
  return param.paramId < kParsimonyTopologyUniform || param.paramId > kParsimonyTopologyFixed;
}

bool HasLength(const TreeNode* node) {
  if (node->length > 0.0) return YES;
  KestrelPrint("Node %d has %s branch length %f\n", node->index,
               node->length == 0.0 ? "zero" : "negative", node->length);
  return NO;
}

bool HasDepth(const TreeNode* node) {
  // A node at depth 0.2 below an ancestor at depth 0.5 must have length 0.3.
  if (!AreClose(node->length, node->anc->nodeDepth - node->nodeDepth)) {
    KestrelPrint("Node %d has length %f but nodeDepth %f and ancNodeDepth %f\n", node->index,
                 node->length, node->nodeDepth, node->anc->nodeDepth);
    return NO;
  }
  // Tips without a date lie at the present. Their depth is compared exactly, without the tolerance
  // used for lengths.
  if (node->left == nullptr && !node->isDated && node->nodeDepth != 0.0) {
    KestrelPrint("Node %d is a nondated tip but has node depth %f\n", node->index, node->nodeDepth);
    return NO;
  }
  return YES;
}

bool HasAllowedAge(const TreeNode& node, KesFlt clockRate) {
  // Depth is time multiplied by the clock rate, so a depth of 0.2 at a rate of 0.01 is an age of
  // 20.
  return !node.isDated || MeetsCalibration(node, node.nodeDepth / clockRate);
}

bool AreTk02LengthsRight(const BinaryTree& tree, std::span<const KesFlt> rates,
                         std::span<const KesFlt> lengths) {
  // Rates are relative to the one at the top of the tree, which therefore has to be 1.
  const KesFlt rootRate = rates[tree.root->left->index];
  if (!AreClose(rootRate, 1.0)) {
    PrintMessage("TK02 relaxed clock mismatch in root rate, which is %e\n", rootRate);
    return NO;
  }
  return std::ranges::all_of(NodesWithBranch(tree), [&](const TreeNode* node) {
    // A branch takes the mean of the rates at its two ends: with 1.0 and 2.0, a length of 0.1
    // becomes 0.15.
    const KesFlt rate = (rates[node->index] + rates[node->anc->index]) / 2.0;
    if (AreClose(lengths[node->index], node->length * rate)) return YES;
    PrintMessage("TK02 relaxed clock mismatch in branch %d\n", node->index);
    return NO;
  });
}

bool AreIgrLengthsRight(const BinaryTree& tree, std::span<const KesFlt> rates,
                        std::span<const KesFlt> lengths) {
  return std::ranges::all_of(NodesWithBranch(tree), [&](const TreeNode* node) {
    // Here each branch has a rate of its own, so a length of 0.1 at rate 2.0 becomes 0.2.
    if (AreClose(lengths[node->index], node->length * rates[node->index])) return YES;
    PrintMessage("Igr relaxed clock mismatch in branch %d\n", node->index);
    return NO;
  });
}

bool IsRelaxedClockRight(const Param& clock, const ChainState& state) {
  const BinaryTree& tree = state.Tree(clock);
  const std::span<const KesFlt> rates = state.Values(clock);
  const std::span<const KesFlt> lengths = state.SubValues(clock);
  if (clock.paramType == PARAM_TK02BRANCHRATES) return AreTk02LengthsRight(tree, rates, lengths);
  if (clock.paramType == PARAM_IGRBRANCHLENS) return AreIgrLengthsRight(tree, rates, lengths);
  // Other types of relaxed clock pass without a check.
  return YES;
}

bool IsClockTreeRight(const Param& param, const ChainState& state) {
  const BinaryTree& tree = state.Tree(param);
  // Depths come first, since the ages below are computed from them.
  if (!std::ranges::all_of(NodesWithBranch(tree), HasDepth)) return NO;
  const KesFlt clockRate = state.Value(modelSettings[param.relParts[0]].clockRateParam, 1.0);
  const auto hasAllowedAge = [clockRate](const TreeNode* node) {
    return HasAllowedAge(*node, clockRate);
  };
  if (tree.isCalibrated && !std::ranges::all_of(tree.allDownPass, hasAllowedAge)) return NO;
  // Relaxed clocks are sub-parameters of the branch lengths, so for other types the check ends
  // here.
  return param.paramType != PARAM_BRLENS ||
         std::ranges::all_of(param.subParams, [&state](const Param* clock) {
           return IsRelaxedClockRight(*clock, state);
         });
}

}  // namespace

// Parameters of other types pass before their tree is asked for.
bool IsTreeConsistent(const Param& param, const ChainState& state) {
  const int type = param.paramType;
  if (type != PARAM_TOPOLOGY && type != PARAM_BRLENS && type != PARAM_SPECIESTREE) return YES;
  const BinaryTree& tree = state.Tree(param);
  if (CheckConstraints(tree) != NO_ERROR) {
    KestrelPrint("Tree does not obey constraints\n");
    return NO;
  }
  if (tree.isRooted && !HasRootIndices(tree)) return NO;
  // A length of zero fails just as a negative one does.
  if (HasBranchLengths(param) && !std::ranges::all_of(NodesWithBranch(tree), HasLength)) return NO;
  if (tree.isClock && !IsClockTreeRight(param, state)) return NO;
  return type != PARAM_SPECIESTREE || IsSpeciesTreeConsistent(tree, state);
}

}  // namespace kestrel

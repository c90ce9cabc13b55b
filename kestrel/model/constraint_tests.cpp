/*
 * Restates the defined constraints over the included taxa, and tests a tree against those that its
 * locks don't guarantee. The restated sets number the included taxa consecutively, so they must be
 * renewed when taxa are excluded or restored, or constraints change.
 */
#include "kestrel/model/constraint_tests.hpp"

#include <algorithm>

#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/tree_constraints.hpp"
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {
namespace {

// The included taxa whose place in a set of all taxa is `isMember`.
BitSet LocalSet(const BitSet& set, bool isMember) {
  BitSet local(WordsInBitSet(localTaxa.numLocalTaxa));
  int position = 0;
  for (int i = 0; i < taxa.numTaxa; ++i) {
    if (taxa.taxaInfo[i].isDeleted) continue;
    if (IsBitSet(i, set) == isMember) SetBit(position, local);
    // Deleted taxa take no position: with taxon 1 of 0 to 3 deleted, the set {0, 1, 3} becomes {0,
    // 2}, and its complement {1}.
    ++position;
  }
  return local;
}

}  // namespace

void PruneConstraintPartitions() {
  const int count = constraints.numDefinedConstraints();
  constraints.definedConstraintPruned.resize(count);
  constraints.definedConstraintTwoPruned.resize(count);
  for (int i = 0; i < count; ++i) {
    const BitSet& set = constraints.definedConstraint[i];
    const bool isPartial = constraints.definedConstraintsType[i] == PARTIAL_CONSTRAINT;
    constraints.definedConstraintPruned[i] = LocalSet(set, YES);
    // Only a partial constraint has a second set of its own; for other types it is the rest of the
    // included taxa.
    constraints.definedConstraintTwoPruned[i] =
        isPartial ? LocalSet(constraints.definedConstraintTwo[i], YES) : LocalSet(set, NO);
  }
}

bool DoesTreeSatisfyConstraints(const BinaryTree& tree) {
  if (!tree.hasConstraints) return YES;
  const std::vector<int> list = OtherConstraints(tree);
  // Saves computing the splits when there is nothing to test.
  if (list.empty()) return YES;
  const TreeSplits splits(tree);
  return std::ranges::none_of(tree.intDownPass, [&](const TreeNode* node) {
    return ViolatedConstraint(splits.Of(*node), list, tree.isRooted) >= 0;
  });
}

}  // namespace kestrel

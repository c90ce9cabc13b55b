/*
 * Gives the branch lengths below a topology their start values, in copy 0 of one chain.
 * FillTopologySubParams copies the topology into each tree of branch lengths, looks up the clock
 * rate and lets StartBrlens choose between lengths of the user, equal lengths, a plain clock and a
 * calibrated one. FillBrlensSubParams then derives the relaxed clocks from the finished lengths,
 * so it has to come last and be called again whenever the lengths change. The topology and the
 * clock rate of the chain must be set beforehand.
 */
#include "kestrel/model/start_branch_lengths.hpp"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "kestrel/base/printing.hpp"
#include "kestrel/model/clock_rate_start.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/model/user_tree_values.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/calibrated_clock.hpp"
#include "kestrel/trees/clock_trees.hpp"
#include "kestrel/trees/tree_conversions.hpp"
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {
namespace {

// Gene trees can grow at will, but the species tree among them keeps them from shrinking together:
// they start low.
constexpr KesFlt kGeneTreeHeight = 0.01;

// Each tree keeps its own name and divisions.
void FollowTopology(BinaryTree& tree, const BinaryTree& topology) {
  std::string name = tree.name;
  std::vector<int> divisions = tree.divisions;
  CopyToTreeFromTree(tree, topology);
  tree.name = std::move(name);
  tree.divisions = std::move(divisions);
}

// The checks build on each other: the tree must be a clock tree, then the dates must allow some
// range of rates, and at last a fixed clock rate must lie in that range. The first two allow a
// tolerance of 1e-6.
Status CheckFixedBrlens(const ModelParams& settings, BinaryTree& tree) {
  if (tree.isClock && !IsClockSatisfied(tree, 1e-6)) {
    return Refuse("Fixed branch lengths do not satisfy clock");
  }
  if (!tree.isCalibrated) return NO_ERROR;
  KesFlt minRate = 0.0;
  KesFlt maxRate = 0.0;
  if (!IsCalibratedClockSatisfied(tree, minRate, maxRate, 1e-6)) {
    return Refuse("Fixed branch lengths do not satisfy calibrations");
  }
  const std::optional<KesFlt> clockRate = FixedValue(settings, kClockRatePr);
  if (clockRate && !IsRateWithin(*clockRate, minRate, maxRate)) {
    return Refuse("Fixed branch lengths do not satisfy fixed clockrate");
  }
  return NO_ERROR;
}

Status FixBrlens(const ModelParams& settings, BinaryTree& tree) {
  // The lengths belong to the branches of one given tree, so the topology must not vary.
  if (settings.topologyPr != "Fixed") {
    return Refuse("Fixed branch lengths can only be used for a fixed topology\n");
  }
  const PolyTreePtr poly = PrunedUserTree(settings.brlensFix);
  if (poly == nullptr) return ERROR;
  if (poly->isRooted != tree.isRooted) {
    return Refuse("Cannot set fixed branch lengths because of mismatch in rootedness");
  }
  // The lengths take a detour through a binary tree of the same size and rooting, from which they
  // are matched to the branches of the model tree. A user tree with other groups is refused here,
  // as is one without lengths.
  const TreePtr lengths = AllocateFixedTree(NumTips(tree), tree.isRooted);
  if (!poly->hasBrlens || CopyToTreeFromPolyTree(*lengths, *poly) != NO_ERROR ||
      ResetBrlensFromTree(tree, *lengths) != NO_ERROR) {
    return Refuse("Problem setting fixed branch lengths");
  }
  tree.userBrlens = YES;
  return CheckFixedBrlens(settings, tree);
}

// Even the most balanced tree needs room for branches of the shortest length.
Status CheckTreeAge(KesFlt age, KesFlt clockRate, int numTips) {
  // The deepest tip of the most balanced tree is ceil(log2(n)) branches below the root: 3 for six
  // taxa, since log2(6) is about 2.58. Dividing by the clock rate turns that length into time, so
  // a rate of 0.5 doubles the lowest age.
  const KesFlt lowest = std::ceil(std::log2(numTips)) * kMinBranchLength / clockRate;
  if (age >= lowest) return NO_ERROR;
  return Refuse("Treeagepr is fixed to %g, but a tree of %d taxa has at least an age of %g\n", age,
                numTips, lowest);
}

Status StartCalibratedBrlens(BinaryTree& tree, KesFlt clockRate, bool isRateFixed, Seed& seed) {
  if (InitCalibratedBrlens(tree, seed, clockRate) != NO_ERROR) return ERROR;
  // A free rate comes into the range that the ages allow before a run.
  const TreeNode& root = *tree.root->left;
  // nodeDepth is measured in branch length and age in time. A slow rate can therefore shrink an
  // old tree below the shortest branch, and a fixed rate can't be raised to mend that.
  if (!isRateFixed || root.nodeDepth >= kMinBranchLength) return NO_ERROR;
  return Refuse("A clock rate of %g is too low for a tree of the age %g\n", clockRate, root.age);
}

Status StartBrlens(const Param& brlens, BinaryTree& tree, KesFlt clockRate, Seed& seed) {
  const ModelParams& settings = SettingsOf(brlens);
  if (brlens.paramId == kBrlensFixed || brlens.paramId == kBrlensClockFixed) {
    return FixBrlens(settings, tree);
  }
  // An earlier set-up with fixed lengths may have left the flag on.
  tree.userBrlens = NO;
  if (!tree.isClock) {
    InitBrlens(tree, 0.1);
    return NO_ERROR;
  }
  const std::optional<KesFlt> treeAge = FixedTreeAge(tree);
  const bool isRateFixed = FixedValue(settings, kClockRatePr).has_value();
  // Only with both age and rate fixed is the room for branches settled. The test comes before the
  // split below so that it covers calibrated and uncalibrated trees alike.
  if (treeAge && isRateFixed && CheckTreeAge(*treeAge, clockRate, NumTips(tree)) != NO_ERROR) {
    return ERROR;
  }
  if (tree.isCalibrated) return StartCalibratedBrlens(tree, clockRate, isRateFixed, seed);
  if (InitClockBrlens(tree) != NO_ERROR) return ERROR;
  if (settings.clockPrior == "Speciestreecoalescence")
    return ResetRootHeight(tree, kGeneTreeHeight);
  // Without calibrations, time is measured in substitutions.
  return treeAge ? ResetRootHeight(tree, *treeAge) : NO_ERROR;
}

}  // namespace

Status FillTopologySubParams(const Param& topology, int chain, Seed& seed) {
  const BinaryTree& first = GetTree(topology, chain, 0);
  for (const Param* param : topology.subParams) {
    if (param->paramType != PARAM_BRLENS) continue;  // the topology itself, under parsimony
    BinaryTree& tree = GetTree(*param, chain, 0);
    // The topology shares its tree with one of the branch lengths, which needs no copy of itself.
    if (&tree != &first) FollowTopology(tree, first);
    const Param* clockRate = ModelOf(*param).clockRateParam;
    // Without a clock rate, time and branch length are the same, hence 1.
    const KesFlt rate = clockRate == nullptr ? 1.0 : GetParamVals(*clockRate, chain, 0)[0];
    if (StartBrlens(*param, tree, rate, seed) != NO_ERROR) return ERROR;
    FillBrlensSubParams(*param, chain);
  }
  return NO_ERROR;
}

// A strict clock has no events and a rate of 1 on each branch, so the effective length of a
// branch, stored by node index, equals its length in the tree.
void FillBrlensSubParams(const Param& brlens, int chain) {
  const BinaryTree& tree = GetTree(brlens, chain, 0);
  for (const Param* clock : brlens.subParams) {
    for (BranchEvents& events : GetParamEvents(*clock, chain, 0)) events.clear();
    std::ranges::fill(GetParamVals(*clock, chain, 0), 1.0);
    const std::span<KesFlt> lengths = GetParamSubVals(*clock, chain, 0);
    for (const TreeNode* node : tree.allDownPass) lengths[node->index] = node->length;
  }
}

}  // namespace kestrel

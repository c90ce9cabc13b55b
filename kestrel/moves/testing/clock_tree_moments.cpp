/*
 * Integrates the prior of a clock tree numerically, which gives the means and topology
 * probabilities that a chain should reach. IntegrateClockTrees goes through the rooted topologies,
 * puts them into copy 1 of the first tree and, where the constraints hold, has AgePoints write
 * node ages into that same tree. LnPriorTerm reads the density from there, and density times
 * volume is the weight of a point. Dividing by the total weight at the end cancels constant
 * factors. Copy 0 keeps the start tree, whose height sets the scale of the ages.
 */
#include "kestrel/moves/testing/clock_tree_moments.hpp"

#include <algorithm>
#include <array>
#include <cmath>

#include "kestrel/model/chain_state.hpp"
#include "kestrel/model/prior_terms.hpp"
#include "kestrel/moves/testing/topologies.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/clock_trees.hpp"
#include "kestrel/trees/tree_constraints.hpp"
#include "kestrel/trees/tree_conversions.hpp"
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {
namespace {

KesFlt OldestOf(const Calibration& calibration) {
  if (calibration.prior == CALIB_FIXED) return calibration.age;
  return calibration.prior == CALIB_UNIFORM ? calibration.max : kInfinity;
}

KesFlt YoungestOf(const Calibration& calibration) {
  if (calibration.prior == CALIB_FIXED) return calibration.age;
  if (calibration.prior == CALIB_UNIFORM) return calibration.min;
  return calibration.prior == CALIB_OFFSETEXPONENTIAL ? calibration.offset : 0.0;
}

// Ages for the interior nodes of a tree, at points that fill the space of all ages evenly.
class AgePoints {
 public:
  // The down pass reaches children before their parents, so the bounds rise through the tree:
  // above a tip of fixed age 2 and an undated one, the parent and the nodes over it can't be
  // younger than 2.
  AgePoints(BinaryTree& tree, KesFlt clockRate, KesFlt height)
      : tree_(tree), clockRate_(clockRate), height_(height), youngest_(tree.nodes.size()) {
    for (const TreeNode* node : tree.allDownPass) {
      if (node == tree.root) continue;
      KesFlt& age = youngest_[node->memIndex];
      if (node->isDated) age = YoungestOf(*node->calib);
      for (const TreeNode* child : {node->left, node->right}) {
        if (child != nullptr) age = std::max(age, youngest_[child->memIndex]);
      }
    }
  }

  // The volume that the point stands for, 0 where the calibrations leave no room.
  KesFlt Set(int point) {
    KesFlt volume = 1.0;
    int dimension = 0;
    // Goes from the top interior node towards the tips, because the age of a parent limits its
    // children. A return of 0 from within the loop leaves the lower nodes with older values, so
    // the tree must not be used then.
    for (auto p = tree_.intDownPass.rbegin(); p != tree_.intDownPass.rend(); ++p) {
      TreeNode& node = **p;
      KesFlt oldest = node.isDated ? OldestOf(*node.calib) : kInfinity;
      if (node.anc != tree_.root) oldest = std::min(oldest, node.anc->nodeDepth / clockRate_);
      const KesFlt youngest = youngest_[node.memIndex];
      KesFlt age = youngest;
      if (oldest < youngest) return 0.0;
      if (!node.isDated || node.calib->prior != CALIB_FIXED) {
        // Nodes of fixed age take no step. The others may number 4 at most, the size of kSteps,
        // which is enough for a rooted tree with 5 tips.
        const KesFlt u = std::fmod(point * kSteps[dimension++], 1.0);
        const bool isOpen = oldest >= kInfinity;
        age += isOpen ? height_ * u / (1.0 - u) : u * (oldest - youngest);
        // The factor is the derivative of the age by u. With height_ 2 and u 0.5 an open range
        // adds 2 to the age and gives a factor of 8; a range from 1 to 4 adds 1.5 and gives 3.
        volume *= isOpen ? height_ / ((1.0 - u) * (1.0 - u)) : oldest - youngest;
      }
      node.nodeDepth = age * clockRate_;
      if (node.isDated) node.age = age;
    }
    SetClockBrlens(tree_);
    return volume;
  }

 private:
  // Powers of the inverse of the number g with g^5 = g + 1.
  static constexpr std::array<KesFlt, 4> kSteps = {0.8566748838545029, 0.733891856627126,
                                                   0.6287067210378087, 0.5385972572236101};
  BinaryTree& tree_;
  KesFlt clockRate_;
  KesFlt height_;
  std::vector<KesFlt> youngest_;  // age that the nodes below allow, by memIndex
};

bool HoldsAllClades(const BinaryTree& tree) {
  const TreeSplits splits(tree);
  return std::ranges::all_of(constraints.definedConstraintPruned, [&](const BitSet& clade) {
    return std::ranges::any_of(tree.intDownPass, [&](const TreeNode* node) {
      return std::ranges::equal(splits.Of(*node), clade);
    });
  });
}

}  // namespace

ClockTreeMoments IntegrateClockTrees() {
  // The first try of a chain overwrites the other copy of its state.
  for (const Param& param : params) {
    std::ranges::copy(GetParamVals(param, 0, 0), GetParamVals(param, 0, 1).begin());
  }
  ChangeNotes notes;
  const ChainState state(0, 1, notes);
  BinaryTree& tree = GetTreeFromIndex(0, 0, 1);
  const Param& brlens = *modelSettings[0].brlensParam;
  const KesFlt clockRate = state.Value(modelSettings[0].clockRateParam, 1.0);
  const KesFlt height = GetTreeFromIndex(0, 0, 0).root->left->nodeDepth / clockRate;
  const Topologies topologies(NumTips(tree), YES);
  // 3 tips have 3 rooted topologies with 66666 points each, 5 tips have 105 with 1904. The number
  // is the same for each topology, so the sums need no division by it.
  const int points = 200'000 / topologies.Count();

  ClockTreeMoments moments;
  KesFlt sum = 0.0;
  for (int number = 0; number < topologies.Count(); ++number) {
    // The entry is made before the constraints are tested, so a forbidden topology keeps
    // probability 0 and places still match topology numbers.
    KesFlt& probability = moments.topologies.emplace_back(0.0);
    ResetTopologyFromTree(tree, *topologies.Make(number));
    if (!HoldsAllClades(tree) || CheckSetConstraints(tree) != NO_ERROR) continue;
    AgePoints ages(tree, clockRate, height);
    for (int point = 1; point <= points; ++point) {
      const KesFlt volume = ages.Set(point);
      if (volume == 0.0) continue;
      const KesFlt weight = volume * std::exp(LnPriorTerm(brlens, state));
      probability += weight;
      for (const TreeNode* node : tree.intDownPass) {
        const KesFlt age = node->nodeDepth / clockRate;
        (node->anc == tree.root ? moments.rootAge : moments.sumOfAges) += weight * age;
        moments.sumOfRecencies += weight / (1.0 + age);
      }
    }
    sum += probability;
  }
  // At least one topology must have gained weight, since sum divides everything here.
  for (KesFlt& probability : moments.topologies) probability /= sum;
  moments.rootAge /= sum;
  moments.sumOfAges /= sum;
  moments.sumOfRecencies /= sum;
  return moments;
}

}  // namespace kestrel

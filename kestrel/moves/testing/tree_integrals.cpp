/*
 * Computes by brute force what a chain should find, as a reference for the proposals. For every
 * topology it sets branch lengths or ages at evenly spread points, weighs each point by likelihood
 * and, for clock trees, by prior density and volume, and adds up the weights. Dividing by their
 * sum turns the totals into probabilities and means. The clock version works in the second copy of
 * the state, because the prior term reads its tree from there.
 */
#include "kestrel/moves/testing/tree_integrals.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "kestrel/model/prior_terms.hpp"
#include "kestrel/moves/testing/topologies.hpp"
#include "kestrel/records/chain_state.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/clock_trees.hpp"
#include "kestrel/trees/tree_constraints.hpp"
#include "kestrel/trees/tree_conversions.hpp"
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {
namespace {

// Infinity means no upper limit, which AgePoints::Set takes as an open interval.
KesFlt OldestOf(const Calibration& calibration) {
  if (calibration.prior == CALIB_FIXED) return calibration.age;
  return calibration.prior == CALIB_UNIFORM ? calibration.max : kInfinity;
}

// For a fixed age this equals OldestOf, so the node has a single possible age.
KesFlt YoungestOf(const Calibration& calibration) {
  if (calibration.prior == CALIB_FIXED) return calibration.age;
  if (calibration.prior == CALIB_UNIFORM) return calibration.min;
  return calibration.prior == CALIB_OFFSETEXPONENTIAL ? calibration.offset : 0.0;
}

// Coordinates of points that fill the unit cube evenly: multiples of the powers of 1 / g, where
// g^6 = g + 1.
KesFlt Coordinate(int point, int dimension) {
  constexpr std::array<KesFlt, 5> kSteps = {0.8812714616335696, 0.7766393890897683,
                                            0.6844301295853427, 0.6031687406857283,
                                            0.5315553977157914};
  return std::fmod(point * kSteps[dimension], 1.0);
}

// Ages for the interior nodes of a tree, at points that fill the space of all ages evenly.
class AgePoints {
 public:
  AgePoints(BinaryTree& tree, KesFlt clockRate, KesFlt height)
      : tree_(tree), clockRate_(clockRate), height_(height), youngest_(tree.nodes.size()) {
    // Children come before their ancestors in this pass, so the limit of a dated tip or node
    // climbs up to all nodes above it. Nodes without any dated descendant stay at 0.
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
    // From the root down, as each node needs the new depth of its ancestor for an upper limit.
    for (auto p = tree_.intDownPass.rbegin(); p != tree_.intDownPass.rend(); ++p) {
      TreeNode& node = **p;
      KesFlt oldest = node.isDated ? OldestOf(*node.calib) : kInfinity;
      if (node.anc != tree_.root) oldest = std::min(oldest, node.anc->nodeDepth / clockRate_);
      const KesFlt youngest = youngest_[node.memIndex];
      KesFlt age = youngest;
      // The caller must skip this point, since the nodes further down still have the depths of an
      // earlier one.
      if (oldest < youngest) return 0.0;
      // A fixed age takes no coordinate and adds no factor to the volume.
      if (!node.isDated || node.calib->prior != CALIB_FIXED) {
        const KesFlt u = Coordinate(point, dimension++);
        const bool isOpen = oldest >= kInfinity;
        // An open interval is reached by stretching u from [0, 1) to all ages above the youngest,
        // and the volume takes the derivative of that stretch. With height 2 and u = 0.5 the age
        // is 2 above the youngest and the factor 2 / 0.25 = 8. Between 1 and 3, u = 0.25 gives age
        // 1.5 and factor 2.
        age += isOpen ? height_ * u / (1.0 - u) : u * (oldest - youngest);
        volume *= isOpen ? height_ / ((1.0 - u) * (1.0 - u)) : oldest - youngest;
      }
      node.nodeDepth = age * clockRate_;
    }
    // The loop sets depths; the branch lengths must follow before a prior or likelihood is taken.
    SetClockBrlens(tree_);
    return volume;
  }

 private:
  BinaryTree& tree_;
  KesFlt clockRate_;
  KesFlt height_;
  std::vector<KesFlt> youngest_;  // age that the nodes below allow, by memIndex
};

// Each clade must be exactly the set of tips below some interior node. Without constraints every
// tree passes.
bool HoldsAllClades(const BinaryTree& tree) {
  const TreeSplits splits(tree);
  return std::ranges::all_of(constraints.definedConstraintPruned, [&](const BitSet& clade) {
    return std::ranges::any_of(tree.intDownPass, [&](const TreeNode* node) {
      return std::ranges::equal(splits.Of(*node), clade);
    });
  });
}

}  // namespace

KesFlt LnJukesCantor(const BinaryTree& tree, const std::vector<std::string>& sequences) {
  using Partials = std::array<KesFlt, 4>;  // by nucleotide at the node
  const auto pass = [](const Partials& below, KesFlt length) {
    // If this is 0.6, a certain A below, {1, 0, 0, 0}, becomes {0.7, 0.1, 0.1, 0.1} above. The sum
    // of the four stays the same.
    const KesFlt stays = std::exp(-4.0 / 3.0 * length);
    const KesFlt change = (1.0 - stays) / 4.0 * std::accumulate(below.begin(), below.end(), 0.0);
    Partials above{};
    for (int i = 0; i < 4; ++i) above[i] = stays * below[i] + change;
    return above;
  };
  std::vector<Partials> partials(tree.nodes.size());
  KesFlt lnLikelihood = 0.0;
  for (std::size_t site = 0; site < sequences[0].size(); ++site) {
    for (const TreeNode* node : tree.allDownPass) {
      Partials& own = partials[node->memIndex];
      own.fill(1.0);
      for (const TreeNode* child : {node->left, node->right}) {
        if (child == nullptr) continue;
        const Partials branch = pass(partials[child->memIndex], child->length);
        for (int i = 0; i < 4; ++i) own[i] *= branch[i];
      }
      // The root of a rooted tree has no right child either, but holds no sequence. That of an
      // unrooted tree is a tip and must match its nucleotide.
      const bool isTip = node->right == nullptr && !(tree.isRooted && node == tree.root);
      for (int i = 0; isTip && i < 4; ++i) {
        // A letter other than these four would clear all entries and make the log likelihood minus
        // infinity.
        if ("ACGT"[i] != sequences[node->index][site]) own[i] = 0.0;
      }
    }
    const Partials& root = partials[tree.root->memIndex];
    // All nucleotides are equally likely at the root, hence the quarter. Logs are added by site,
    // as a product over many sites could underflow.
    lnLikelihood += std::log(std::accumulate(root.begin(), root.end(), 0.0) / 4.0);
  }
  return lnLikelihood;
}

TreeMoments IntegrateUnrootedTrees(const LnLikelihood& lnLikelihood) {
  const BinaryTree& start = GetTreeFromIndex(0, 0, 0);
  const Topologies topologies(NumTips(start), NO);
  const KesFlt mean = 1.0 / modelParams[0].brlensExp;
  // The same number for each topology, which makes them equally likely before the data: 33,333 for
  // each of 3 with 4 tips.
  const int points = 100'000 / topologies.Count();
  TreeMoments moments;
  KesFlt sum = 0.0;
  for (int number = 0; number < topologies.Count(); ++number) {
    // The reference is good until the next emplace_back, which may move the elements.
    KesFlt& probability = moments.topologies.emplace_back(0.0);
    const TreePtr tree = topologies.Make(number);
    for (int point = 1; point <= points; ++point) {
      for (int i = 0; i < tree->nNodes - 1; ++i) {
        // Inverts the exponential distribution, so the points already follow the prior and the
        // weight needs the likelihood alone. With mean 0.1, u = 0.5 gives 0.069.
        tree->allDownPass[i]->length = -mean * std::log(1.0 - Coordinate(point, i));
      }
      const KesFlt weight = std::exp(lnLikelihood(*tree));
      probability += weight;
      moments.treeLength += weight * TreeLen(*tree);
    }
    sum += probability;
  }
  for (KesFlt& probability : moments.topologies) probability /= sum;
  moments.treeLength /= sum;
  moments.lnMarginalLikelihood = std::log(sum / points / topologies.Count());
  return moments;
}

TreeMoments IntegrateClockTrees(const LnLikelihood& lnLikelihood) {
  // The first try of a chain overwrites the other copy of its state.
  for (const Param& param : params) {
    std::ranges::copy(GetParamVals(param, 0, 0), GetParamVals(param, 0, 1).begin());
  }
  const ChainState state(0, 1);
  BinaryTree& tree = GetTreeFromIndex(0, 0, 1);
  const Param& brlens = *modelSettings[0].brlensParam;
  const KesFlt clockRate = state.Value(modelSettings[0].clockRateParam, 1.0);
  // The age of the start tree's root sets the scale for open intervals: half of the points fall
  // within this distance of the youngest age.
  const KesFlt height = GetTreeFromIndex(0, 0, 0).root->left->nodeDepth / clockRate;
  const Topologies topologies(NumTips(tree), YES);
  const int points = 200'000 / topologies.Count();

  TreeMoments moments;
  KesFlt sum = 0.0;
  KesFlt sumOfPriors = 0.0;
  for (int number = 0; number < topologies.Count(); ++number) {
    // Comes before the constraints are checked, so that a forbidden topology keeps its place with
    // probability 0.
    KesFlt& probability = moments.topologies.emplace_back(0.0);
    ResetTopologyFromTree(tree, *topologies.Make(number));
    if (!HoldsAllClades(tree) || CheckSetConstraints(tree) != NO_ERROR) continue;
    // Made anew for each topology, since its lower limits depend on which nodes lie below which.
    AgePoints ages(tree, clockRate, height);
    for (int point = 1; point <= points; ++point) {
      const KesFlt volume = ages.Set(point);
      if (volume == 0.0) continue;
      // The state refers to the tree that Set has just changed, so this is the density at the
      // present point.
      const KesFlt prior = volume * std::exp(LnPriorTerm(brlens, state));
      const KesFlt weight = prior * std::exp(lnLikelihood(tree));
      sumOfPriors += prior;
      probability += weight;
      for (const TreeNode* node : tree.intDownPass) {
        const KesFlt age = node->nodeDepth / clockRate;
        (node->anc == tree.root ? moments.rootAge : moments.sumOfAges) += weight * age;
        moments.sumOfRecencies += weight / (1.0 + age);
      }
    }
    sum += probability;
  }
  for (KesFlt& probability : moments.topologies) probability /= sum;
  moments.rootAge /= sum;
  moments.sumOfAges /= sum;
  moments.sumOfRecencies /= sum;
  // Dividing by the summed prior cancels its constant factors, the number of points and the part
  // of the prior that constraints rule out.
  moments.lnMarginalLikelihood = std::log(sum / sumOfPriors);
  return moments;
}

}  // namespace kestrel

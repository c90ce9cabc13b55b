/*
 * Checks the densities of clock trees by integrating them numerically: summed over topologies and
 * node depths, a proper density must give 1. Each DensityCase supplies a density and the depths of
 * the four tips, and TotalProbability runs through a fixed sequence of points for each topology,
 * weighting each density by the volume of its point. Densities that are only known up to a
 * constant are compared between two rates instead, and a separate test changes the unit of time.
 */
#include "kestrel/model/clock_tree_priors.hpp"

#include <cmath>
#include <functional>

#include <gtest/gtest.h>

#include "kestrel/moves/testing/topologies.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

using LnDensity = std::function<KesFlt(const BinaryTree&)>;

struct DensityCase {
  std::string name;
  LnDensity lnDensity;
  std::vector<KesFlt> tipDepths = {0.0, 0.0, 0.0, 0.0};
};

class ClockTreePriorsTest : public testing::Test {
 protected:
  // LnUniformPriorPr looks up the tree age prior in modelParams by the tree's first division, so
  // entry 0 has to exist.
  ClockTreePriorsTest() { modelParams.resize(1); }
  ~ClockTreePriorsTest() override { modelParams.clear(); }

  // Sums up the density over all trees of four tips: over their topologies, and over the depths of
  // the three interior nodes at points that fill the space evenly.
  static KesFlt TotalProbability(const DensityCase& test) {
    const Topologies topologies(4, YES);
    constexpr int kPoints = 20'000;
    KesFlt sum = 0.0;
    for (int i = 0; i < topologies.Count(); ++i) {
      const TreePtr tree = topologies.Make(i);
      tree->divisions = {0};
      for (int tip = 0; tip < 4; ++tip) {
        tree->nodes[tip].nodeDepth = test.tipDepths[tip];
        // A tip at depth 0 counts as undated, so the default depths lead LnUniformPriorPr into its
        // closed formula, and other depths into the sum over dated subtrees.
        tree->nodes[tip].isDated = test.tipDepths[tip] > 0.0;
      }
      for (int point = 1; point <= kPoints; ++point) {
        sum += SetDepths(*tree, point) * (IsInOrder(*tree) ? std::exp(test.lnDensity(*tree)) : 0.0);
      }
    }
    return sum / kPoints;
  }

 private:
  // Gives the volume that the point stands for.
  static KesFlt SetDepths(BinaryTree& tree, int point) {
    // The remainder stays below 1, so 1 - u below is never 0. The points are the same in every
    // run, and so is the total.
    const auto coordinate = [point](KesFlt step) { return std::fmod(point * step, 1.0); };
    const KesFlt u = coordinate(0.8191725);
    // Maps u from 0 to 1 onto heights from 0 to infinity: 0.5 gives 1, 0.9 gives 9.
    const KesFlt height = u / (1.0 - u);
    tree.intDownPass[0]->nodeDepth = height * coordinate(0.6710436);
    tree.intDownPass[1]->nodeDepth = height * coordinate(0.5497005);
    // The down pass reaches the root last; the other two nodes get depths between 0 and the
    // root's.
    tree.intDownPass[2]->nodeDepth = height;
    // The root's depth contributes 1 / (1 - u)^2, the derivative of height, and each other node a
    // factor of height. For u = 0.5 that is 1 * 1 / 0.25 = 4.
    return height * height / ((1.0 - u) * (1.0 - u));
  }
  static bool IsInOrder(const BinaryTree& tree) {
    for (const TreeNode* node : tree.intDownPass) {
      // Depths that put a node no higher than one of its children describe no tree, so
      // TotalProbability counts them as 0.
      if (node->nodeDepth <= std::max(node->left->nodeDepth, node->right->nodeDepth)) return false;
    }
    return true;
  }
};

class TreeProcessTest : public ClockTreePriorsTest,
                        public testing::WithParamInterface<DensityCase> {};

TEST_P(TreeProcessTest, DensitiesAddUpToOne) {
  EXPECT_NEAR(TotalProbability(GetParam()), 1.0, 0.01);
}

LnDensity BirthDeath(KesFlt relativeExtinction, KesFlt sampleProb,
                     const std::string& strategy = "Random") {
  // Copies the strategy, as the returned function outlives the arguments. With a net rate of 1, a
  // relative extinction of 0.5 means speciation 2 and extinction 1.
  return [=](const BinaryTree& tree) {
    KesFlt lnPrior = 0.0;
    EXPECT_EQ(
        LnBirthDeathPriorPr(tree, lnPrior, strategy, 1.0, 1.0, relativeExtinction, sampleProb),
        NO_ERROR);
    return lnPrior;
  };
}

// Other ways of sampling give no density to the root's age: it gets one here. The rest has a
// constant, which must not depend on the rates.
TEST_F(ClockTreePriorsTest, ChosenSamplesAreComparableBetweenRates) {
  for (const std::string strategy : {"Cluster", "Diversity"}) {
    const auto total = [&strategy](KesFlt relativeExtinction) {
      const LnDensity lnDensity = BirthDeath(relativeExtinction, 0.5, strategy);
      return TotalProbability({"", [&lnDensity](const BinaryTree& tree) {
                                 // Multiplies by exp(-depth), the density of an exponential root
                                 // age with rate 1. The unknown constant then cancels in the ratio
                                 // of the totals.
                                 return lnDensity(tree) - tree.root->left->nodeDepth;
                               }});
    };
    EXPECT_NEAR(total(0.1) / total(0.8), 1.0, 0.01) << strategy;
  }
}

LnDensity Coalescence(KesFlt growth) {
  // With theta 2 each pair of lineages joins at rate 1: k lineages have the total rate k * (k - 1)
  // / 2.
  return [=](const BinaryTree& tree) { return LnCoalescencePriorPr(tree, 1.0, 2.0, growth); };
}

TEST_F(ClockTreePriorsTest, GrowthCountsInAnyUnitOfTime) {
  const TreePtr tree = Topologies(4, YES).Make(0);
  for (int i = 0; i < 3; ++i) tree->intDownPass[i]->nodeDepth = 1.0 + i;
  constexpr KesFlt kYear = 1e-9;
  // The growth of 5e-10 is tiny, but over the root's age of 3e9 it comes to 1.5 and must count. A
  // density per unit of time gains a factor of kYear for each of the three nodes.
  EXPECT_NEAR(LnCoalescencePriorPr(*tree, kYear, 2.0 / kYear, 0.5 * kYear),
              LnCoalescencePriorPr(*tree, 1.0, 2.0, 0.5) + 3.0 * std::log(kYear), 1e-9);
}

// The age of the tree is exponential beyond that of the oldest tip.
LnDensity Uniform(KesFlt oldestTip) {
  // Over ages beyond 0.7, exp(-age) integrates to exp(-0.7), about 0.497; adding 0.7 to the
  // logarithm restores a total of 1. The argument must therefore equal the largest tip depth of
  // the case.
  return [=](const BinaryTree& tree) { return LnUniformPriorPr(tree, 1.0) + oldestTip; };
}

INSTANTIATE_TEST_SUITE_P(
    Processes, TreeProcessTest,
    testing::Values(DensityCase{"Uniform", Uniform(0.0)},
                    DensityCase{"UniformWithDatedTips", Uniform(0.7), {0.0, 0.3, 0.7, 0.0}},
                    DensityCase{"Coalescence", Coalescence(0.0)},
                    DensityCase{"GrowingPopulation", Coalescence(0.5)},
                    DensityCase{"CoalescenceWithDatedTips", Coalescence(0.0), {0.3, 0.0, 0.0, 0.7}},
                    DensityCase{"BirthDeath", BirthDeath(0.5, 1.0)},
                    DensityCase{"SampledBirthDeath", BirthDeath(0.5, 0.4)}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel

/*
 * Checks that proposals for unrooted trees sample the prior over topologies and, for some, over
 * branch lengths. TreeWithSites pairs a start tree with short sequences, the bench runs a proposal
 * on it, and the sampled trees are compared with known frequencies or with means such as the
 * number of cherries. Twelve proposals go through the four parameterized tests; the slider and the
 * parsimony eraser have tests of their own, with settings that suit them.
 */
#include <algorithm>

#include <gtest/gtest.h>

#include "kestrel/moves/branch_lengths.hpp"
#include "kestrel/moves/branch_slider.hpp"
#include "kestrel/moves/extending_spr.hpp"
#include "kestrel/moves/nearest_neighbours.hpp"
#include "kestrel/moves/parsimony_guided.hpp"
#include "kestrel/moves/subtree_exchange.hpp"
#include "kestrel/moves/testing/move_bench.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/trees/binary_tree.hpp"

// Proposals that rearrange unrooted trees beyond the nearest neighbours.
namespace kestrel {
namespace {

struct TopologyProposal {
  std::string name;
  MoveFunction function;
};

class UnrootedTopologyTest : public testing::TestWithParam<TopologyProposal> {
 protected:
  static void UseProposal(MoveBench& bench) {
    // All proposals get the same two tuning values, whether or not they use both.
    bench.Use(GetParam().function, PARAM_TOPOLOGY, {0.7, 1.0});
  }
};

// With sites that disagree about the tree, for proposals that look at them.
BenchModel TreeWithSites(const std::string& tree) {
  BenchModel model = UnrootedTree(tree);
  model.sequences = {"AAC", "ACC", "CCA", "CAN", "CAC", "ARC",
                     "GGT", "CGT", "GTT", "GCA", "TCA", "TTG"};
  // A tree has one taxon more than it has commas: "((1,2),(3,4),5)" has four and keeps five
  // sequences. Trees may have up to twelve taxa; beyond that, resize would add empty sequences.
  model.sequences.resize(std::ranges::count(tree, ',') + 1);
  return model;
}

// Counts interior nodes with exactly two tips among their three neighbours. The tree hangs from a
// tip, so for the node next to the root the ancestor counts as a tip as well. In ((1,2),3,4) both
// interior nodes qualify and the count is 2.
KesFlt NumCherries(const ChainState& state) {
  KesFlt count = 0.0;
  for (const TreeNode* node : MoveBench::TreeOf(state).intDownPass) {
    const bool isAtRoot = node->anc->anc == nullptr;
    const int tips = (node->left->left == nullptr) + (node->right->left == nullptr) + isAtRoot;
    count += tips == 2;
  }
  return count;
}

// The limit is 0.1 for each of the 21 branches of a tree with twelve taxa.
int HasLongTree(const ChainState& state) { return TreeLen(MoveBench::TreeOf(state)) > 2.1 ? 1 : 0; }

TEST_P(UnrootedTopologyTest, ReachesAllTopologiesEquallyOften) {
  MoveBench bench(TreeWithSites("((1,2),(3,4),5)"));
  UseProposal(bench);
  // Five taxa have 1 * 3 * 5 = 15 unrooted topologies.
  bench.ExpectTopologies();
  bench.Run();
}

// Most of them find no place to go to.
TEST_P(UnrootedTopologyTest, ManagesWithFourTaxa) {
  MoveBench bench(TreeWithSites("((1,2),3,4)"));
  UseProposal(bench);
  // The interchange keeps the chain moving among the three topologies when the tested proposal
  // stays where it is.
  bench.Use(Move_NNI, PARAM_TOPOLOGY);
  bench.ExpectTopologies();
  bench.Run(20'000);
}

TEST_P(UnrootedTopologyTest, SamplesThePriorOfLargerTrees) {
  MoveBench bench(TreeWithSites("(((1,2),(3,4)),((5,(6,7)),((8,9),(10,11))),12)"));
  UseProposal(bench);
  bench.Use(Move_BrLen, PARAM_BRLENS, {5.0});
  bench.ExpectBalance("tree length", HasLongTree);
  // With n taxa and equally likely trees the mean is n * (n - 1) / (2 * (2n - 5)), here 12 * 11 /
  // (2 * 19).
  bench.ExpectMean("cherries", NumCherries, 132.0 / 38.0);
  bench.Run(80'000);
}

TEST_P(UnrootedTopologyTest, KeepsConstrainedClades) {
  BenchModel model = TreeWithSites("(((1,2),3),(4,5),6)");
  // The clade splits the taxa three against three. Either side can be resolved in three ways,
  // which leaves 9 of the 105 topologies.
  model.clades = {{{1, 2, 3}}};
  MoveBench bench(model);
  UseProposal(bench);
  bench.ExpectTopologies();
  bench.Run(150'000);
}

TEST(BranchSliderTest, SamplesThePrior) {
  const auto run = [](const BenchModel& model, KesFlt rateOfDistance) {
    MoveBench bench(model);
    // This is the single move of the bench, so it has to sample topologies and lengths by itself.
    bench.Use(Move_UnrootedSlider, PARAM_TOPOLOGY, {3.0, rateOfDistance});
    bench.ExpectTopologies();
    bench.ExpectBranchLengths();
    bench.Run(300'000);
  };
  run(UnrootedTree("((1,2),(3,4),5)"), 5.0);
  run(UnrootedTree("((1,2),3,4)", kBrlensUniform), 0.1);
}

// It needs eight taxa, and is slow.
TEST(ParsEraserTest, SamplesThePrior) {
  BenchModel model = UnrootedTree("(((1,2),(3,4)),((5,6),7),8)");
  // The first site groups taxa 1 and 2, the second groups 5 and 6; the other taxa are alike.
  model.sequences = {"CA", "CA", "AA", "AA", "AC", "AC", "AA", "AA"};
  MoveBench bench(model);
  modelSettings[0].numDivChars = 173;  // it then draws lengths much like the prior's
  bench.Use(Move_ParsEraser1, PARAM_TOPOLOGY);
  bench.ExpectBranchLengths();
  // The formula for cherries gives 8 * 7 / (2 * 11) = 28 / 11 for eight taxa.
  bench.ExpectMean("cherries", NumCherries, 28.0 / 11.0);
  // Taxa 1 and 2 are neighbours in one of 2 * 8 - 5 = 11 trees, although the sites favour that
  // pair. A proposal ratio that failed to make up for this preference would push the mean below 10
  // / 11.
  const auto differs = [](const ChainState& state) {
    const std::vector<TreeNode>& nodes = MoveBench::TreeOf(state).nodes;
    return nodes[0].anc == nodes[1].anc ? 0.0 : 1.0;
  };
  bench.ExpectMean("trees without a clade that parsimony prefers", differs, 10.0 / 11.0);
  bench.Run(12'000);
}

INSTANTIATE_TEST_SUITE_P(
    Proposals, UnrootedTopologyTest,
    testing::Values(
        TopologyProposal{"ExtSPR", Move_ExtSPR}, TopologyProposal{"ExtTBR", Move_ExtTBR},
        TopologyProposal{"ExtTBR1", Move_ExtTBR1}, TopologyProposal{"ExtTBR2", Move_ExtTBR2},
        TopologyProposal{"ExtTBR3", Move_ExtTBR3}, TopologyProposal{"ExtTBR4", Move_ExtTBR4},
        TopologyProposal{"ExtSS", Move_ExtSS}, TopologyProposal{"ParsSPR", Move_ParsSPR},
        TopologyProposal{"RanSPR1", Move_RanSPR1}, TopologyProposal{"RanSPR2", Move_RanSPR2},
        TopologyProposal{"RanSPR3", Move_RanSPR3}, TopologyProposal{"RanSPR4", Move_RanSPR4}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel

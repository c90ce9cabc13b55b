/*
 * Runs the rearrangements on small trees in a MoveBench and checks the topologies and, where they
 * vary, the branch lengths. Each test gives the bench a model, then its moves and expectations,
 * and calls Run last. The first two tests are repeated for each tree case; the third has two trees
 * that share one topology.
 */
#include "kestrel/moves/nearest_neighbours.hpp"

#include <gtest/gtest.h>

#include "kestrel/moves/branch_lengths.hpp"
#include "kestrel/moves/testing/move_bench.hpp"

namespace kestrel {
namespace {

struct TreeCase {
  std::string name;
  BenchModel model;
};

class NearestNeighboursTest : public testing::TestWithParam<TreeCase> {};

TEST_P(NearestNeighboursTest, InterchangesReachAllTopologiesEquallyOften) {
  MoveBench bench(GetParam().model);
  bench.Use(Move_NNI, PARAM_TOPOLOGY);
  // Move_NNI leaves every node its branch length, so without this second move the lengths would
  // not vary.
  bench.Use(Move_BrLen, PARAM_BRLENS, {5.0});
  bench.ExpectTopologies();
  bench.ExpectBranchLengths();
  bench.Run();
}

TEST_P(NearestNeighboursTest, LocalMoveSamplesThePrior) {
  MoveBench bench(GetParam().model);
  bench.Use(Move_Local, PARAM_TOPOLOGY, {2.0});
  bench.ExpectTopologies();
  bench.ExpectBranchLengths();
  bench.Run();
}

TEST(SharedTopologyTest, InterchangesChangeAllTreesAlike) {
  MoveBench bench(
      {.trees = {"((1,2),(3,4),5)", "((1,2),(3,4),5)"},
       .params = {
           {.type = PARAM_TOPOLOGY, .id = kTopologyUniformMany, .tree = 0, .divisions = {0, 1}},
           {.type = PARAM_BRLENS, .id = kBrlensExponential, .tree = 0},
           {.type = PARAM_BRLENS, .id = kBrlensExponential, .tree = 1, .divisions = {1}}}});
  // The interchange carries lengths along unchanged and no other move is in use, so only
  // topologies are checked.
  bench.Use(Move_NNI_Hetero, PARAM_TOPOLOGY);
  bench.ExpectTopologies();
  bench.Run();
}

BenchModel WithClade(BenchModel model, const std::vector<int>& tips) {
  model.clades = {{tips}};
  return model;
}

// Four taxa have 3 unrooted topologies and five have 15; five with tips 1 and 2 kept together have
// 3.
INSTANTIATE_TEST_SUITE_P(
    Trees, NearestNeighboursTest,
    testing::Values(TreeCase{"FourTaxa", UnrootedTree("((1,2),3,4)")},
                    TreeCase{"FiveTaxa", UnrootedTree("((1,2),(3,4),5)")},
                    TreeCase{"UniformLengths", UnrootedTree("((1,2),3,4)", kBrlensUniform)},
                    TreeCase{"Constrained", WithClade(UnrootedTree("((1,2),(3,4),5)"), {1, 2})}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel

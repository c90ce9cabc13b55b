/*
 * Tests the bench itself. Two tests build an analysis through commands, then compare proposals
 * with the shares and means that the prior gives. Two others run a deliberately wrong helper
 * beside Move_BrLen, and pass when the bench reports the expected failure.
 */
#include "kestrel/moves/testing/move_bench.hpp"

#include <gtest/gtest-spi.h>
#include <gtest/gtest.h>

#include "kestrel/moves/branch_lengths.hpp"
#include "kestrel/moves/nearest_neighbours.hpp"
#include "kestrel/moves/testing/topologies.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"

namespace kestrel {
namespace {

class AnalysisBenchTest : public KestrelTest {};

TEST_F(AnalysisBenchTest, WorksOnTheAnalysisOfCommands) {
  // An ASSERT, since the bench below works on the analysis that these commands leave.
  ASSERT_EQ(Execute(DataBlock({"a ACGT", "b ACGA", "c ACCA", "d TCCA", "e TCCG"})), NO_ERROR);
  MoveBench bench;
  bench.Use(Move_NNI, PARAM_TOPOLOGY);
  bench.Use(Move_BrLen, PARAM_BRLENS, {5.0});
  bench.ExpectTopologies();
  bench.ExpectBranchLengths();
  bench.Run();
}

TEST_F(AnalysisBenchTest, ChainsKeepPartialAndNegativeConstraints) {
  ASSERT_EQ(Execute(DataBlock({"a ACGT", "b ACGA", "c ACCA", "d TCCA", "e TCCG"}) +
                    "constraint apart negative = a b;\n"
                    "constraint together partial = c d : a e;\n"
                    "prset topologypr=constraints(apart,together);\n"),
            NO_ERROR)
      << printed;
  MoveBench bench;
  bench.Use(Move_Local, PARAM_TOPOLOGY, {2.0});
  const Topologies topologies(5, NO);
  // The partial constraint says nothing of b, so c and d may form a clade with it or without it.
  // Of 15 topologies 5 do so; one of these also joins a and b, which leaves 4 with a share of 0.25
  // each.
  const auto weight = [](const BinaryTree& tree) {
    const bool areTogether = HasClade(tree, {3, 4}) || HasClade(tree, {2, 3, 4});
    return !HasClade(tree, {1, 2}) && areTogether ? 1.0 : 0.0;
  };
  bench.ExpectShares(
      "topology",
      [topologies](const ChainState& state) {
        return topologies.NumberOf(MoveBench::TreeOf(state));
      },
      topologies.Shares(weight));
  bench.Run();
}

int IsLong(const ChainState& state) {
  return MoveBench::TreeOf(state).nodes[0].length > 0.1 ? 1 : 0;
}

void RunWithFault(MoveFunction faulty) {
  MoveBench bench(UnrootedTree("(1,2,3)"));
  bench.Use(Move_BrLen, PARAM_BRLENS, {5.0});
  bench.UseHelper(faulty, PARAM_BRLENS);
  bench.ExpectBalance("long branch", IsLong);
  bench.Run();
}

// Leaves lnProposalRatio alone, though scaling a value calls for the log of the factor, ln 2 or
// -ln 2. Short branches are thus favoured.
void DoubleOrHalve(TreeNode& node, Seed& seed) {
  node.length *= RandomNumber(seed) < 0.5 ? 2.0 : 0.5;
}

#ifndef __SANITIZE_ADDRESS__  // where the bench looks at the books only
TEST(MoveBenchTest, FindsTheProposalWithAFalseRatio) {
  EXPECT_NONFATAL_FAILURE(RunWithFault([](Try& attempt) {
                            DoubleOrHalve(attempt.now.Edit(attempt.param).nodes[0], attempt.seed);
                          }),
                          "long branch: helper goes from 1 to 0");
}
#endif

TEST(MoveBenchTest, FindsChangesThatNobodyNoted) {
  EXPECT_NONFATAL_FAILURE(RunWithFault([](Try& attempt) {
                            // The cast writes through a reference meant for reading, so the state
                            // gets no note of the change.
                            auto& tree = const_cast<BinaryTree&>(attempt.now.Tree(attempt.param));
                            DoubleOrHalve(tree.nodes[0], attempt.seed);
                          }),
                          "without Edit");
}

}  // namespace
}  // namespace kestrel

/*
 * Checks by simulation that the moves on unrooted branch lengths sample the exponential and the
 * uniform prior on a tree of three tips. The bench runs a move many times and compares the lengths
 * with what the prior predicts.
 */
#include "kestrel/moves/branch_lengths.hpp"

#include <gtest/gtest.h>

#include "kestrel/moves/testing/move_bench.hpp"

namespace kestrel {
namespace {

struct LengthsCase {
  std::string name;
  MoveFunction function;
  KesFlt lambda;
};

class BranchLengthsTest : public testing::TestWithParam<LengthsCase> {};

TEST_P(BranchLengthsTest, SamplesThePrior) {
  for (const int prior : {kBrlensExponential, kBrlensUniform}) {
    MoveBench bench(UnrootedTree("(1,2,3)", prior));
    bench.Use(GetParam().function, PARAM_BRLENS, {GetParam().lambda});
    // A common factor keeps the proportions of the branches, so this move needs another one beside
    // it to reach all combinations of lengths.
    if (GetParam().function == Move_TreeLen) bench.Use(Move_BrLen, PARAM_BRLENS, {5.0});
    bench.ExpectBranchLengths();
    bench.Run();
  }
}

INSTANTIATE_TEST_SUITE_P(Proposals, BranchLengthsTest,
                         testing::Values(LengthsCase{"OneBranch", Move_BrLen, 5.0},
                                         LengthsCase{"AllBranches", Move_TreeLen, 1.0},
                                         LengthsCase{"TwoBranches", Move_NodeSlider, 2.0}),
                         [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel

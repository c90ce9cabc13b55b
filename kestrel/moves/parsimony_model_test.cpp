/*
 * Runs nearest-neighbour changes on five taxa under the parsimony model and compares how often the
 * topologies turn up with shares computed from textbook tree lengths. The data go in as commands,
 * and the expected lengths come from the same two columns written as bit sets.
 */
#include <cmath>

#include <gtest/gtest.h>

#include "kestrel/likelihood/testing/textbook_parsimony.hpp"
#include "kestrel/moves/nearest_neighbours.hpp"
#include "kestrel/moves/testing/move_bench.hpp"
#include "kestrel/moves/testing/topologies.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

class ParsimonyModelTest : public KestrelTest {};

TEST_F(ParsimonyModelTest, MakesShortTreesMoreProbable) {
  ASSERT_EQ(Execute(DataBlock({"a AC", "b AC", "c AA", "d CA", "e CG"}) +
                    "begin kestrel; lset parsmodel=yes; end;"),
            NO_ERROR)
      << printed;
  const Topologies topologies(5, NO);
  const auto probability = [](const BinaryTree& tree) {
    const std::vector<std::uint64_t> first = {1, 1, 1, 2, 2};
    const std::vector<std::uint64_t> second = {2, 2, 1, 1, 4};
    const int length =
        TextbookParsimony(first).Length(tree) + TextbookParsimony(second).Length(tree);
    // Each change costs a factor of 4. With a and b together and d and e together the columns take
    // 1 and 2 changes, so that tree weighs 4^-3 = 1/64.
    return std::pow(4.0, -length);
  };
  MoveBench bench;
  chainParams.runWithData = YES;
  bench.Use(Move_NNI, PARAM_TOPOLOGY);
  bench.ExpectShares(
      "topology",
      [&](const ChainState& state) { return topologies.NumberOf(MoveBench::TreeOf(state)); },
      topologies.Shares(probability));
  bench.Run();
}

}  // namespace
}  // namespace kestrel

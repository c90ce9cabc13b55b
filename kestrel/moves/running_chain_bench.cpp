/*
 * Times whole steps of a chain that mixes topology and branch length proposals on a random
 * unrooted tree, with a model that is given no sequences.
 */
#include "kestrel/moves/running_chain.hpp"

#include <benchmark/benchmark.h>

#include "kestrel/moves/branch_lengths.hpp"
#include "kestrel/moves/move_choice.hpp"
#include "kestrel/moves/nearest_neighbours.hpp"
#include "kestrel/moves/testing/move_bench.hpp"
#include "kestrel/trees/start_trees.hpp"
#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {
namespace {

// What a generation costs beside the likelihood.
void TryProposals(benchmark::State& state) {
  Seed seed = 1;
  const TreePtr tree = AllocateFixedTree(static_cast<int>(state.range(0)), NO);
  BuildRandomUTopology(*tree, seed);
  MoveBench bench(UnrootedTree(TextOf(*tree)));
  bench.Use(Move_NNI, PARAM_TOPOLOGY);
  bench.Use(Move_BrLen, PARAM_BRLENS);
  SetUsedMoves();
  RunningChain chain(0);
  for (auto step : state) chain.Step(*usedMoves[PickProposal(seed, 0)], {}, seed);
}
// With the library's default multiplier of 8 the sizes are 10, 64, 512 and 1000.
BENCHMARK(TryProposals)->Range(10, 1000);

}  // namespace
}  // namespace kestrel

#include "tarpan/parsimony/parsimony_tree.hpp"

#include <benchmark/benchmark.h>

#include "tarpan/testing/example_tree.hpp"
#include "tarpan/threads/worker_threads.hpp"

namespace tarpan {
namespace {

// 10,000 DNA patterns for as many taxa as the first argument says, on the threads of the second.
void BuildTree(benchmark::State& state) {
  WorkerThreads threads(static_cast<int>(state.range(1)));
  treeInstance tr = MakeExampleTree(threads, {.taxa = static_cast<int>(state.range(0)),
                                              .patterns = 10'000,
                                              .minBranch = 0.9,
                                              .maxBranch = 0.99});
  analysisDef adef;
  adef.parsimonySeed = 12345;
  for (auto _ : state) makeParsimonyTree(tr, adef);
}
BENCHMARK(BuildTree)
    ->ArgsProduct({{100, 1000, 4000}, {1, 8}})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

}  // namespace
}  // namespace tarpan

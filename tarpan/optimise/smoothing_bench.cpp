#include "tarpan/optimise/smoothing.hpp"

#include <benchmark/benchmark.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/threads/worker_threads.hpp"

namespace tarpan {
namespace {

// All vectors of a tree, then its score. Items are patterns of inner nodes.
void FullEvaluation(benchmark::State& state) {
  const int taxa = static_cast<int>(state.range(0)), patterns = static_cast<int>(state.range(1));
  WorkerThreads threads(static_cast<int>(state.range(2)));
  treeInstance tr = MakeExampleTree(threads, {.taxa = taxa, .patterns = patterns});
  evaluateGenericInitrav(tr, tr.start);  // the first time makes the vectors
  for (auto _ : state) benchmark::DoNotOptimize(evaluateGenericInitrav(tr, tr.start));
  state.SetItemsProcessed(state.iterations() * (taxa - 2) * patterns);
}

// One Newton step on every branch. Items are branches.
void SmoothingRound(benchmark::State& state) {
  const int taxa = static_cast<int>(state.range(0)), patterns = static_cast<int>(state.range(1));
  WorkerThreads threads(static_cast<int>(state.range(2)));
  treeInstance tr = MakeExampleTree(threads, {.taxa = taxa, .patterns = patterns});
  evaluateGenericInitrav(tr, tr.start);
  for (auto _ : state) smoothTree(tr, 1);
  state.SetItemsProcessed(state.iterations() * (2 * taxa - 3));
}

const std::vector<std::string> kNames = {"taxa", "patterns", "threads"};
const std::vector<std::vector<std::int64_t>> kRanges = {{25, 200}, {500, 10'000}, {1, 2, 8}};
BENCHMARK(FullEvaluation)->ArgNames(kNames)->ArgsProduct(kRanges)->UseRealTime();
BENCHMARK(SmoothingRound)->ArgNames(kNames)->ArgsProduct(kRanges)->UseRealTime();

}  // namespace
}  // namespace tarpan

/*
 * Times baseCall over growing traces, first on simulated sequences and then on noise, with the
 * simulation itself kept outside the timed loop.
 */
#include "marram/calling/base_calling.hpp"

#include <benchmark/benchmark.h>

#include "marram/testing/simulated_trace.hpp"

namespace marram {
namespace {

void BM_BaseCall(benchmark::State& state) {
  const auto length = static_cast<int>(state.range(0));
  const Chromatogram chromatogram =
      SimulateTrace(RandomSequence(length, 1), {12, 3.2, 12, 1000, 0.15, 0.04, 10});
  for (auto _ : state) {
    // Calling writes into the chromatogram, so every round starts from a fresh copy, whose cost is
    // part of the time.
    Chromatogram copy = chromatogram;
    benchmark::DoNotOptimize(baseCall(copy, false));
  }
  state.SetItemsProcessed(state.iterations() * length);
}
BENCHMARK(BM_BaseCall)->Range(100, 100'000)->Unit(benchmark::kMillisecond);

// Nothing but noise: many calls, and hardly any that others can be measured by.
void BM_BaseCallOfNoise(benchmark::State& state) {
  Simulation simulation{12, 3.2, static_cast<int>(6 * state.range(0)), 20};
  simulation.noise = 200;
  const Chromatogram chromatogram = SimulateTrace("ACGT", simulation);
  for (auto _ : state) {
    Chromatogram copy = chromatogram;
    benchmark::DoNotOptimize(baseCall(copy, false));
  }
  // Throughput counts the requested size here, since the simulated sequence is four bases at every
  // size.
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_BaseCallOfNoise)->Range(100, 100'000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace marram

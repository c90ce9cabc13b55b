#include "tarpan/threads/worker_threads.hpp"

#include <benchmark/benchmark.h>

namespace tarpan {
namespace {

// What a job costs that computes nothing.
void EmptyJob(benchmark::State& state) {
  WorkerThreads threads(static_cast<int>(state.range(0)));
  for (auto _ : state) threads.Run([](int) {});
}
BENCHMARK(EmptyJob)->Arg(1)->Arg(2)->Arg(4)->Arg(8)->UseRealTime()->Unit(benchmark::kMicrosecond);

// The threads do 20 microseconds of work each, then the calling one does 5 alone: like the jobs of
// a search on a small alignment.
void ShortJob(benchmark::State& state) {
  const auto work = [](int steps) {
    double value = 1.0;
    for (int i = 0; i < steps; ++i) benchmark::DoNotOptimize(value = value * 0.999 + 0.1);
  };
  WorkerThreads threads(static_cast<int>(state.range(0)));
  for (auto _ : state) {
    threads.Run([&](int) { work(8'000); });
    work(2'000);
  }
}
BENCHMARK(ShortJob)->Arg(1)->Arg(2)->Arg(4)->Arg(8)->UseRealTime()->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace tarpan

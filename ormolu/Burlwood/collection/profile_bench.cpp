/*
 * Measures how fast a profile reads NEXUS text, once with many trees of 100 tips and once with a
 * single tree of growing size. Both build their text before the timed loop. The loop makes a new
 * Profile each time, because ReadTrees would otherwise add to the trees of the round before.
 */
#include "ormolu/Burlwood/collection/profile.hpp"

#include <sstream>

#include <benchmark/benchmark.h>

namespace ormolu {
namespace {

// A ladder with lengths as a sample file has them.
std::string Description(int tips) {
  // With L for a length, three tips give (3:L,(2:L,1:L):L): the nesting grows with each tip, and
  // the root has no length.
  std::string text = "1:1.234567890123456e-01";
  for (int i = 2; i <= tips; ++i) {
    const std::string length = ":1.234567890123456e-01";
    text = "(" + std::to_string(i) + length + "," + text + ")" + (i < tips ? length : "");
  }
  return text;
}

void Read(benchmark::State& state, int trees, int tips) {
  const std::string tree = " = [&U] " + Description(tips) + ";\n";
  std::string text = "#NEXUS\nbegin trees;\n";
  for (int i = 0; i < trees; ++i) text += "tree gen." + std::to_string(i) + tree;
  text += "end;\n";
  for (auto _ : state) {
    std::istringstream file(text);
    Profile profile;
    if (!profile.ReadTrees(file)) state.SkipWithError("unreadable");
  }
  // Counting tips rather than trees makes the rates of both benchmarks comparable.
  state.SetItemsProcessed(state.iterations() * trees * tips);
}

void ReadSampledTrees(benchmark::State& state) {
  Read(state, static_cast<int>(state.range()), 100);
}
BENCHMARK(ReadSampledTrees)->Range(100, 10'000)->Unit(benchmark::kMillisecond);

void ReadALargeTree(benchmark::State& state) { Read(state, 1, static_cast<int>(state.range())); }
BENCHMARK(ReadALargeTree)->Range(200, 20'000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace ormolu

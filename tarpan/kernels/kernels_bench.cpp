/*
 * Times the update, evaluate, sum table and derivative kernels on random sites. Each benchmark
 * builds a KernelBench before its timed loop, so that picking kernels and drawing data are not
 * measured, and then repeats one kernel call on unchanged inputs. Cases gives the numbers of
 * sites, data types and rate models, and SetSites turns the iterations into sites per second.
 */
#include <random>
#include <vector>

#include <benchmark/benchmark.h>

#include "tarpan/kernels/kernel_names.hpp"
#include "tarpan/kernels/testing/random_model.hpp"

namespace tarpan {
namespace {

// The sites of a partition, and a tip and an inner node to join.
struct KernelBench {
  // Data type 1 gets 4 states and 16 codes, and any other gets 20 and 23, so only DNA and protein
  // fit. A site has one block of states with CAT and four otherwise.
  KernelBench(int dataType, int rateModel, int width)
      : model(dataType == 1 ? 4 : 20, dataType == 1 ? 16 : 23, random),
        rates(rateModel == 0 ? 25 : 4, 1.0),
        arrays(model.Arrays(rates, 0.2)),
        kernels(PickKernels(dataType, rateModel)),
        length(SiteLength(model.states, rateModel == 0 ? 1 : 4)),
        values(width, 1),
        codes(width),
        first(width * length),
        second(first),
        out(first) {
    for (std::uint8_t& code : codes) code = random() % model.allowedStates.size();
    for (int& value : values) value = static_cast<int>(random() % 4);
    for (double& value : first) value = random() % 100;
    second = first;
    sites.width = width;
    // One array serves as weights, categories and invariant codes, and Inner uses it for scaling
    // too. Its values from 0 to 3 are valid indexes for the 4 or 25 rates. A copy of the struct
    // would still point to the first one's values.
    sites.weights = sites.rateCategory = sites.invariantCodes = values.data();
  }
  Side Tip() const { return {.codes = codes.data()}; }
  Side Inner(const common::AlignedVector<double>& vector) const {
    return {.vector = vector.data(), .scaling = values.data()};
  }

  // Members are initialized in this order: the model draws from random, and the arrays need both
  // model and rates.
  std::mt19937 random{1};
  RandomModel model;
  std::vector<double> rates;
  ModelArrays arrays;
  const KernelSet& kernels;
  std::size_t length;
  std::vector<int> values;
  std::vector<std::uint8_t> codes;
  common::AlignedVector<double> first, second, out;
  Sites sites;
  Workspace workspace;
};

// Arguments: sites, data type, rate model.
KernelBench MakeBench(benchmark::State& state) {
  // The arguments begin with the sites, but the constructor takes them last.
  return {static_cast<int>(state.range(1)), static_cast<int>(state.range(2)),
          static_cast<int>(state.range(0))};
}
void SetSites(benchmark::State& state) {
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

void RunUpdate(benchmark::State& state, int tips) {
  KernelBench bench = MakeBench(state);
  std::vector<int> scaling(bench.values.size());
  UpdateTask task;
  // A single tip goes first. Results go to out and to a scaling array of their own, so the inputs
  // stay the same in each iteration.
  task.first = tips > 0 ? bench.Tip() : bench.Inner(bench.first);
  task.second = tips > 1 ? bench.Tip() : bench.Inner(bench.second);
  task.firstBranch = task.secondBranch = -0.1;
  task.vector = bench.out.data();
  task.scaling = scaling.data();
  for (auto _ : state) bench.kernels.update(bench.arrays, bench.sites, task, bench.workspace);
  SetSites(state);
}
void BM_UpdateFromInnerNodes(benchmark::State& state) { RunUpdate(state, 0); }
void BM_UpdateFromTipAndInnerNode(benchmark::State& state) { RunUpdate(state, 1); }
void BM_UpdateFromTips(benchmark::State& state) { RunUpdate(state, 2); }

void BM_Evaluate(benchmark::State& state) {
  KernelBench bench = MakeBench(state);
  const EvaluateTask task = {bench.Inner(bench.first), bench.Inner(bench.second), -0.1, nullptr};
  for (auto _ : state) {
    benchmark::DoNotOptimize(
        bench.kernels.evaluate(bench.arrays, bench.sites, task, bench.workspace));
  }
  SetSites(state);
}

void BM_SumTable(benchmark::State& state) {
  KernelBench bench = MakeBench(state);
  const SumTableTask task = {bench.Inner(bench.first), bench.Inner(bench.second), bench.out.data()};
  for (auto _ : state) bench.kernels.sumTable(bench.arrays, bench.sites, task, bench.workspace);
  SetSites(state);
}

void BM_Derivatives(benchmark::State& state) {
  KernelBench bench = MakeBench(state);
  for (auto _ : state) {
    // The random vector stands in for a sum table, as only the time matters here.
    benchmark::DoNotOptimize(bench.kernels.derivatives(bench.arrays, bench.sites,
                                                       bench.first.data(), -0.1, bench.workspace));
  }
  SetSites(state);
}

void Cases(benchmark::internal::Benchmark* bench) {
  bench->ArgNames({"sites", "type", "rates"});
  // The two products add up: 3 x 2 x 2 = 12 cases with CAT and GAMMA, and 2 with GAMMA_I, which
  // runs with 1000 sites only.
  bench->ArgsProduct({{100, 1000, 10'000}, {1, 2}, {0, 1}})->ArgsProduct({{1000}, {1, 2}, {2}});
}
BENCHMARK(BM_UpdateFromInnerNodes)->Apply(Cases);
BENCHMARK(BM_UpdateFromTipAndInnerNode)->Apply(Cases);
BENCHMARK(BM_UpdateFromTips)->Apply(Cases);
BENCHMARK(BM_Evaluate)->Apply(Cases);
BENCHMARK(BM_SumTable)->Apply(Cases);
BENCHMARK(BM_Derivatives)->Apply(Cases);

}  // namespace
}  // namespace tarpan

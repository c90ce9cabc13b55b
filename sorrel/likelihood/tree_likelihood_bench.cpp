/*
 * Times three computations on simulated data of 100 taxa: a pass over the whole tree, one edge at
 * a trial length, and parsimony. The data and a random tree are made before the timed loop, so
 * that only the evaluation is measured. Throughput counts patterns times edges, which makes runs
 * with different numbers of sites comparable.
 */
#include "sorrel/likelihood/tree_likelihood.hpp"

#include <benchmark/benchmark.h>

#include "sorrel/likelihood/parsimony.hpp"
#include "sorrel/testing/simulated_data.hpp"

namespace sorrel {
namespace {

// Distinct sites, so that the time is one for each pattern.
Analysis MakeData(benchmark::State& state, int taxa) {
  const bool protein = state.range(1) != 0;
  return MakeAnalysis(Simulate({.taxa = taxa,
                                .sites = static_cast<int>(state.range(0)),
                                .alphabet = protein ? kAminoAcids : kNucleotides,
                                .length = 0.5}),
                      protein ? kLG : kHKY85);
}

void SetPatterns(benchmark::State& state, const Phylo_Tree& tree, std::int64_t edges) {
  state.SetItemsProcessed(state.iterations() * tree.n_patterns * edges);
}

// Items: patterns times edges.
void BM_WholeTree(benchmark::State& state) {
  Analysis analysis = MakeData(state, 100);
  const auto tree = RandomTreeFor(analysis);
  Subst_Model& model = *tree->model;
  for (auto _ : state) {
    // Alpha alternates between 1.0 and 0.9, since vectors are kept while nothing behind them
    // changes and a repeated call would have little left to compute.
    model.alpha = model.alpha == 1.0 ? 0.9 : 1.0;
    Lk(*tree);
  }
  // An unrooted binary tree of 100 taxa has 2 * 100 - 3 = 197 edges.
  SetPatterns(state, *tree, 197);
}

// Items: patterns. A new length each time, as when a length is optimised.
void BM_TrialLength(benchmark::State& state) {
  Analysis analysis = MakeData(state, 100);
  const auto tree = RandomTreeFor(analysis);
  // The trial lengths read the sides of the edge that this pass leaves behind.
  Lk(*tree);
  Phylo_Edge* const edge = tree->nodes[0].b[0];
  for (auto _ : state) {
    edge->len = edge->len == 0.1 ? 0.2 : 0.1;
    benchmark::DoNotOptimize(Lk_At_Given_Edge(edge, *tree));
  }
  SetPatterns(state, *tree, 1);
}

void BM_Parsimony(benchmark::State& state) {
  Analysis analysis = MakeData(state, 100);
  const auto tree = RandomTreeFor(analysis);
  for (auto _ : state) benchmark::DoNotOptimize(Pars(*tree));
  SetPatterns(state, *tree, 197);
}

BENCHMARK(BM_WholeTree)->ArgsProduct({{100, 1000, 10000}, {0}})->ArgsProduct({{100, 1000}, {1}});
BENCHMARK(BM_TrialLength)->ArgsProduct({{100, 1000, 10000}, {0}})->ArgsProduct({{100, 1000}, {1}});
BENCHMARK(BM_Parsimony)->ArgsProduct({{1000}, {0, 1}});

}  // namespace
}  // namespace sorrel

/*
 * Times tree searches and branch supports on simulated alignments. Measure builds an alignment, a
 * BIONJ tree from its distances and the structures for likelihoods, then calls the given function
 * on the tree. All of this is inside the timed loop, so the times cover the whole way from data to
 * result. The final log-likelihood is shown as a label beside them.
 */
#include <benchmark/benchmark.h>

#include "common/format.hpp"
#include "sorrel/alignment/pairwise_distances.hpp"
#include "sorrel/likelihood/pair_likelihood.hpp"
#include "sorrel/search/bionj.hpp"
#include "sorrel/search/branch_supports.hpp"
#include "sorrel/search/nni_search.hpp"
#include "sorrel/search/spr_search.hpp"
#include "sorrel/search/tree_preparation.hpp"
#include "sorrel/testing/simulated_data.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

std::unique_ptr<Phylo_Tree> DistanceTree(Analysis& analysis) {
  const auto matrix = ML_Dist(*analysis.data, *analysis.options->model);
  Fill_Missing_Dist(*matrix);
  std::unique_ptr<Phylo_Tree> tree = Make_Tree_From_Scratch(matrix->n, *analysis.data);
  // The matrix only borrows the tree, which outlives it through the returned pointer.
  matrix->tree = tree.get();
  Bionj(*matrix);
  return tree;
}

// Taxa, sites, and whether they are proteins.
Analysis MakeData(const benchmark::State& state) {
  const bool protein = state.range(2) != 0;
  return MakeAnalysis(Simulate({.taxa = static_cast<int>(state.range(0)),
                                .sites = static_cast<int>(state.range(1)),
                                .alphabet = protein ? kAminoAcids : kNucleotides,
                                .length = 0.08,
                                .gaps = 0.02}),
                      protein ? kLG : kHKY85);
}

// From the alignment to the finished tree.
void Measure(benchmark::State& state, void (*search)(Phylo_Tree&)) {
  for (auto _ : state) {
    // The search changes the tree and can change the model, so each pass starts from new ones.
    Analysis analysis = MakeData(state);
    const auto tree = DistanceTree(analysis);
    Prepare_Tree_For_Lk(*tree, *analysis.data, *analysis.options->model, *analysis.options);
    search(*tree);
    // A search that ends sooner is no gain if its trees are worse.
    state.SetLabel(common::Format("lnL %f", tree->c_lnL));
  }
}
void BM_NNI(benchmark::State& state) { Measure(state, Simu_Loop); }
void BM_SPR(benchmark::State& state) { Measure(state, Speed_Spr_Loop); }
// No search comes first: supports are computed on the distance tree.
void BM_Supports(benchmark::State& state) { Measure(state, aLRT); }

// The product gives five runs, from 25 to 400 taxa with 1000 sites; the protein sizes add three
// more.
const std::vector<std::vector<std::int64_t>> kNucleotideSizes{{25, 50, 100, 200, 400}, {1000}, {0}};
const std::vector<std::vector<std::int64_t>> kProteinSizes{{25, 50, 100}, {400}, {1}};
BENCHMARK(BM_NNI)
    ->ArgsProduct(kNucleotideSizes)
    ->ArgsProduct(kProteinSizes)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(BM_SPR)
    ->ArgsProduct(kNucleotideSizes)
    ->ArgsProduct(kProteinSizes)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(BM_Supports)->Args({100, 1000, 0})->Args({50, 400, 1})->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace sorrel

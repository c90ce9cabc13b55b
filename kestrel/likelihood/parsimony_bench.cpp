/*
 * Measures the Fitch passes and the pricing of a new tip on random trees of 10 to 1000 taxa. The
 * global records are filled by hand with one nucleotide division, then the sets are allocated and
 * a random unrooted topology is built, all outside the timed loop. The sets are freed at the end
 * because the next size allocates its own.
 */
#include "kestrel/likelihood/parsimony.hpp"

#include <random>

#include <benchmark/benchmark.h>

#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/state_codes.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/start_trees.hpp"

namespace kestrel {
namespace {

constexpr int kSites = 1000;

// Nucleotides of which most taxa show the same.
void MakeData(int numTaxa) {
  // A fixed seed gives the same data in each run, so timings can be compared.
  std::mt19937 random{1};
  localTaxa.numLocalTaxa = numTaxa;
  modelSettings.assign(1, {});
  modelSettings[0].dataType = DNA;
  modelSettings[0].numStates = 4;
  modelSettings[0].numCompChars = kSites;
  modelSettings[0].parsMoveInUse = YES;
  modelParams.assign(1, {});
  modelParams[0].nStates = 4;
  compressedData = {};
  compressedData.numCompressedChars = compressedData.compMatrixRowSize = kSites;
  compressedData.numSitesOfPat.assign(kSites, 1.0F);
  for (int i = 0; i < numTaxa * kSites; ++i) {
    // States are single bits. One draw in five picks among all four, which may again give 1, so
    // about 85% of the entries are 1.
    compressedData.compMatrix.push_back(random() % 5 == 0 ? 1 << random() % 4 : 1);
  }
}

// Both passes over a whole tree, and the cost of adding a tip on each of its branches.
void ScorePlaces(benchmark::State& state) {
  const int numTaxa = static_cast<int>(state.range(0));
  MakeData(numTaxa);
  InitParsSets();
  const TreePtr tree = AllocateFixedTree(numTaxa, NO);
  tree->divisions = {0};
  Seed seed = 1;
  BuildRandomUTopology(*tree, seed);
  const auto& [characters, sets] = GetParsSets(0);
  // One unit weight per character, in the packed form that ChangesToJoin takes.
  const BinaryWeights weights(std::vector<int>(characters.Weights(0).size(), 1));
  for (auto _ : state) {
    GetParsDP(*tree, tree->root->left);
    GetParsFP(*tree, tree->root->left);
    for (const TreeNode* node : tree->allDownPass) {
      if (node == tree->root) continue;
      // The result is otherwise unused, and the call could be optimized away.
      benchmark::DoNotOptimize(
          characters.ChangesToJoin(sets[0], sets[node->anc->index], sets[node->index], weights));
    }
  }
  state.SetItemsProcessed(state.iterations() * numTaxa * kSites);
  FreeParsSets();
}
BENCHMARK(ScorePlaces)->Range(10, 1000);

}  // namespace
}  // namespace kestrel

/*
 * Times TiProbs_Gen by itself. The eigen system of a matrix with equal rates is found and stored
 * once, ahead of the loop, so an iteration only turns it into the four matrices of one branch. The
 * parameters point into the global chainStates, which is filled first and emptied after the loop.
 */
#include "kestrel/likelihood/transition_probabilities.hpp"

#include <array>
#include <vector>

#include <benchmark/benchmark.h>

#include "kestrel/likelihood/eigen_updates.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/state_codes.hpp"

namespace kestrel {
namespace {

// One branch, four gamma categories, as many states as the argument says.
void Branch(benchmark::State& state) {
  const int n = static_cast<int>(state.range(0));
  std::array<Param, 2> ownParams;
  // One place for the multiplier, then one value and four subvalues for the shape: 1 + 1 + 4 = 6.
  chainStates.paramValues.Allocate(1, 6);
  std::ranges::fill(chainStates.paramValues.Row(0, 0), 0.7);
  ownParams[0].nValues = 1;
  ownParams[1].valuesAt = 1;
  ownParams[1].nValues = 1;
  ownParams[1].nSubValues = 4;
  ModelInfo info;
  info.dataType = PROTEIN;
  info.numModelStates = n;
  info.rateMult = &ownParams[0];
  info.shape = &ownParams[1];

  EigenSystem system(n);
  DoubleMatrix q(n);
  for (int i = 0; i < n; ++i) {
    // A row sums to zero: -3 beside three ones for n = 4.
    for (int j = 0; j < n; ++j) q[i][j] = i == j ? 1.0 - n : 1.0;
  }
  if (GetEigens(q, system) != kRealEigenvalues) return state.SkipWithError("no eigen system");
  std::vector<KesFlt> cijk(CijkSize(n));
  StoreCijk(info, 0, system, cijk);
  std::vector<CondLikeFlt> tiProbs(4 * n * n);
  TreeNode node;
  node.length = 0.1;
  for (auto _ : state) {
    TiProbs_Gen(node, info, {0, 0}, cijk, tiProbs);
    benchmark::DoNotOptimize(tiProbs.data());
  }
  state.SetItemsProcessed(state.iterations());
  chainStates = {};
}
BENCHMARK(Branch)->Arg(4)->Arg(16)->Arg(20)->Arg(40)->Arg(61);

}  // namespace
}  // namespace kestrel

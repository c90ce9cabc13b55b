/*
 * Samples six rates and their grouping from the prior and compares the results with exact values,
 * where all 203 groupings count alike. Each run pairs one move that changes the grouping with
 * Move_Revmat_DirMix, which redraws the totals of the groups as they are.
 */
#include "kestrel/moves/rate_groups.hpp"

#include <cmath>

#include <gtest/gtest.h>

#include "kestrel/base/growth_functions.hpp"
#include "kestrel/moves/testing/move_bench.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

struct StepCase {
  std::string name;
  MoveFunction function;
};

class RateGroupsTest : public testing::TestWithParam<StepCase> {
 protected:
  // The test puts 1 and 2 groups into one bin, 3 and 4 into the next, 5 and 6 into the last.
  static int NumGroups(const ChainState& state) {
    return GetKFromGrowthFxn(state.IntValues(MoveBench::ParamOf(PARAM_REVMAT)).first<6>());
  }
};

TEST_P(RateGroupsTest, SampleThePrior) {
  MoveBench bench({.params = {{.type = PARAM_REVMAT,
                               .id = kRevmatMixed,
                               .values = std::vector<KesFlt>(6, 1.0 / 6.0),
                               .intValues = std::vector<int>(6, 0)}}});
  const KesFlt alpha = modelParams[0].revMatSymDir = 2.0;
  bench.Use(GetParam().function, PARAM_REVMAT, {2.0});
  bench.Use(Move_Revmat_DirMix, PARAM_REVMAT, {4.0});
  // 1, 31, 90, 65, 15 and 1 of the 203 groupings have 1 to 6 groups.
  bench.ExpectShares("groups", [](const ChainState& state) { return (NumGroups(state) - 1) / 2; },
                     {32.0 / 203.0, 155.0 / 203.0, 16.0 / 203.0});
  // 52, 75, 50, 20, 5 and 1 of them have the first rate in a group of 1 to 6.
  const KesFlt inverseSize = (52.0 + 75.0 / 2 + 50.0 / 3 + 20.0 / 4 + 5.0 / 5 + 1.0 / 6) / 203.0;
  const MoveBench::Quantity rate = bench.ValueOf(PARAM_REVMAT);
  bench.ExpectMean("rate", rate, 1.0 / 6.0);
  // A group of k rates has a beta distributed total with shapes k * alpha and (6 - k) * alpha, and
  // a rate is that total over k. Its mean square is (alpha + 1/k) / (6 * (6 * alpha + 1)), so only
  // the mean of 1/k is needed: 0.5534, which gives 2.5534 / 78 = 0.0327.
  bench.ExpectMean(
      "squared rate", [rate](const ChainState& state) { return std::pow(rate(state), 2); },
      (alpha + inverseSize) / 6.0 / (6.0 * alpha + 1.0));
  bench.Run(400'000);
}

INSTANTIATE_TEST_SUITE_P(Steps, RateGroupsTest,
                         testing::Values(StepCase{"SplitOrMerge", Move_Revmat_SplitMerge1},
                                         StepCase{"MoveOneRate", Move_Revmat_SplitMerge2}),
                         [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel

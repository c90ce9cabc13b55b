/*
 * Checks the proposals for clock rate, speciation, extinction, population size and growth against
 * numerical integrals. Each case builds a small clock tree and evaluates the prior over a grid of
 * values to get the expected mean and mean square. It then puts the start value back and lets the
 * bench run the proposal. The clock rate has a fixture of its own, because depths and lengths have
 * to move with the rate while the ages stand still.
 */
#include "kestrel/moves/tree_process.hpp"

#include <cmath>
#include <functional>

#include <gtest/gtest.h>

#include "kestrel/model/state_prior.hpp"
#include "kestrel/moves/testing/move_bench.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

// The root has age 2 and the other interior node age 1, at a clock rate of 1.
constexpr const char* kTree = "((1:1,2:1):1,3:2)";

// The tree keeps its ages: what is sampled is one value, given the tree.
struct GivenTreeCase {
  // Becomes part of the test's name, so it may hold letters, digits and underscores but no spaces.
  std::string name;
  MoveFunction function;
  KesFlt tuning;
  int brlensId;
  BenchParam param;
  // A plain function pointer, so the lambdas given here can't capture anything.
  void (*setPrior)(ModelParams& settings) = [](ModelParams& /*settings*/) {};
  // Upper end of the integral. It must be the prior's own limit, or lie so far out that next to
  // nothing is left beyond it.
  KesFlt highest = 20.0;
};

class TreeProcessTest : public testing::TestWithParam<GivenTreeCase> {};

// `weight` sets the state to a value and gives its density there.
void ExpectValue(MoveBench& bench, int type, KesFlt highest,
                 const std::function<KesFlt(KesFlt)>& weight) {
  // Sums of the density times 1, the value and its square. The state is left at the last grid
  // value, so callers must restore it before the run.
  KesFlt sum = 0.0;
  KesFlt first = 0.0;
  KesFlt second = 0.0;
  constexpr int kSteps = 20'000;
  for (int i = 0; i < kSteps; ++i) {
    // The middle of each step, so neither end is evaluated, where a log density may be infinite.
    // With highest = 20 the values are 0.0005, 0.0015 and so on.
    const KesFlt value = highest * (i + 0.5) / kSteps;
    const KesFlt density = weight(value);
    sum += density;
    first += density * value;
    second += density * value * value;
  }
  const MoveBench::Quantity value = bench.ValueOf(type);
  // The width of a step and all constant factors of the density cancel in the quotient, so the
  // density needn't be normalised.
  bench.ExpectMean("value", value, first / sum);
  // The mean square shows a wrong spread that happens to leave the mean right.
  bench.ExpectMean(
      "square", [value](const ChainState& state) { return std::pow(value(state), 2); },
      second / sum);
}

TEST_P(TreeProcessTest, SamplesTheValueGivenTheTree) {
  const GivenTreeCase& given = GetParam();
  BenchModel model = ClockTree(kTree, given.brlensId);
  model.params.push_back(given.param);
  MoveBench bench(model);
  // Has to come before ExpectValue, whose densities depend on these settings.
  given.setPrior(modelParams[0]);
  // Refers to the value inside the chain's current state, so assigning to it changes what LogPrior
  // sees.
  KesFlt& value = GetParamVals(MoveBench::ParamOf(given.param.type), 0, 0)[0];
  const KesFlt start = value;
  ExpectValue(bench, given.param.type, given.highest, [&value](KesFlt x) {
    // The prior of the whole state counts, with that of the tree given this value. Terms that
    // don't depend on the value cancel later.
    value = x;
    return std::exp(LogPrior(CurrentState(0)));
  });
  // The grid ended near the highest value; the chain should begin where the case says.
  value = start;
  bench.Use(given.function, given.param.type, {given.tuning});
  bench.Run();
}

INSTANTIATE_TEST_SUITE_P(
    Values, TreeProcessTest,
    testing::Values(GivenTreeCase{"SpeciationSlider",
                                  Move_Speciation,
                                  2.0,
                                  kBrlensClockBirthDeath,
                                  {PARAM_SPECRATE, kSpeciationExponential, {1.0}}},
                    GivenTreeCase{"SpeciationMultiplier",
                                  Move_Speciation_M,
                                  2.0,
                                  kBrlensClockBirthDeath,
                                  {PARAM_SPECRATE, kSpeciationUniform, {1.0}},
                                  [](ModelParams& settings) {
                                    // The integral ends at 2.0 as well, since the density is 0
                                    // beyond the uniform prior's limit.
                                    settings.speciationUni = {0.0, 2.0};
                                  },
                                  2.0},
                    GivenTreeCase{"Extinction",
                                  Move_Extinction,
                                  1.0,
                                  kBrlensClockBirthDeath,
                                  {PARAM_EXTRATE, kExtinctionBeta, {0.5}},
                                  [](ModelParams& settings) {
                                    settings.extinctionBeta = {2.0, 3.0};
                                  },
                                  1.0},
                    GivenTreeCase{"PopulationSize",
                                  Move_PopSizeM,
                                  3.0,
                                  kBrlensClockCoalescence,
                                  {PARAM_POPSIZE, kPopSizeGamma, {1.0}},
                                  [](ModelParams& settings) {
                                    settings.popSizeGamma = {3.0, 2.0};
                                  }},
                    GivenTreeCase{"PopulationSizeInYears",
                                  Move_PopSizeM,
                                  3.0,
                                  kBrlensClockCoalescence,
                                  {PARAM_POPSIZE, kPopSizeGamma, {1e8}},
                                  [](ModelParams& settings) {
                                    // The case before with sizes 1e8 times larger: start value and
                                    // highest are multiplied by 1e8, the second gamma parameter
                                    // divided by it. The proposal must cope with either unit.
                                    settings.popSizeGamma = {3.0, 2e-8};
                                  },
                                  2e9},
                    GivenTreeCase{"UniformPopulationSize",
                                  Move_PopSizeM,
                                  3.0,
                                  kBrlensClockCoalescence,
                                  {PARAM_POPSIZE, kPopSizeUniform, {1.0}},
                                  [](ModelParams& settings) {
                                    settings.popSizeUni = {0.0, 3.0};
                                  },
                                  3.0},
                    GivenTreeCase{
                        "Growth",
                        Move_Growth,
                        2.0,
                        kBrlensClockCoalescence,
                        {PARAM_GROWTH, kGrowthExponential, {1.0}},
                        [](ModelParams& settings) { settings.growthPr = "Exponential"; }}),
    [](const auto& test) { return test.param.name; });

struct ClockCase {
  std::string name;
  std::vector<BenchParam> clock = {};
  // Number of events on the tree, used as a power of the rate in the expected density. It has to
  // match the events that the test sets.
  int numEvents = 0;
};

class ClockRateTest : public testing::TestWithParam<ClockCase> {};

// Ages stay as they are, so depths and lengths follow the rate.
TEST_P(ClockRateTest, SamplesTheRateGivenTheAges) {
  BenchModel model = ClockTree(kTree);
  model.params.push_back({PARAM_CLOCKRATE, kClockRateGamma, {1.0}});
  // The parameters of a relaxed clock come on top of tree and rate. No proposal is used for them,
  // so they keep their start values.
  model.params.insert(model.params.end(), GetParam().clock.begin(), GetParam().clock.end());
  MoveBench bench(model);
  modelParams[0].clockRateGamma = {4.0, 4.0};
  if (GetParam().numEvents > 0) {
    // Two events on one branch, as numEvents says for the case that has them.
    GetParamEvents(MoveBench::ParamOf(PARAM_CPPEVENTS), 0, 0)[2] = {{0.2, 1.5}, {0.4, 1.0}};
  }
  KesFlt& rate = GetParamVals(MoveBench::ParamOf(PARAM_CLOCKRATE), 0, 0)[0];
  BinaryTree& tree = GetTreeFromIndex(0, 0, 0);
  const auto setRate = [&](KesFlt x) {
    for (TreeNode& node : tree.nodes) {
      // Scales from the present rate, so calls can follow each other in any order. From rate 1 to
      // 4 the root's depth goes from 2 to 8, and its age stays 8 / 4 = 2.
      node.length *= x / rate;
      node.nodeDepth *= x / rate;
    }
    // Last, because the loop divides by the old rate. The rate must not become 0, which the
    // midpoints of the grid ensure.
    rate = x;
  };
  ExpectValue(bench, PARAM_CLOCKRATE, 10.0, [&](KesFlt x) {
    setRate(x);
    // The prior counts the distances of events from their nodes, which follow the rate, too.
    return std::exp(LogPrior(CurrentState(0))) * std::pow(x, GetParam().numEvents);
  });
  // Returns the rate, and with it depths and lengths, to the start tree before the chain begins.
  setRate(1.0);
  bench.Use(Move_ClockRateM, PARAM_CLOCKRATE, {2.0});
  const MoveBench::Quantity value = bench.ValueOf(PARAM_CLOCKRATE);
  // Holds in every state, not just on average, if the proposal scales the tree by the same factor
  // as the rate.
  bench.ExpectMean(
      "age of the root",
      [value](const ChainState& state) { return MoveBench::RootDepth(state) / value(state); }, 2.0);
  bench.Run();
}

TEST(ClockRateOfFixedTreeTest, LeavesTheDepths) {
  BenchModel model = ClockTree(kTree, kBrlensClockFixed);
  model.params.push_back({PARAM_CLOCKRATE, kClockRateExponential, {1.0}});
  MoveBench bench(model);
  // FollowsClock looks at this setting: with "Fixed" the proposal changes the rate and doesn't
  // call ScaleTree, so the root stays at depth 2.
  modelParams[0].clockPrior = "Fixed";
  bench.Use(Move_ClockRateM, PARAM_CLOCKRATE, {4.0});
  bench.ExpectMean("rate", bench.ValueOf(PARAM_CLOCKRATE), 1.0);
  bench.ExpectMean("depth", MoveBench::RootDepth, 2.0);
  bench.Run();
}

// Each relaxed clock comes with fixed settings, so the rate is the one value sampled. Cpp alone
// has events and needs the extra term in the ratio; for the others the power is 0 and the factor
// 1.
INSTANTIATE_TEST_SUITE_P(
    Clocks, ClockRateTest,
    testing::Values(ClockCase{"Strict"},
                    ClockCase{"Cpp",
                              {{PARAM_CPPRATE, kCppRateFixed, {0.5}},
                               {PARAM_CPPMULTDEV, kCppMultDevFixed, {0.4}},
                               {.type = PARAM_CPPEVENTS, .id = kCppEvents, .tree = 0}},
                              2},
                    ClockCase{"TK02",
                              {{PARAM_TK02VAR, kTk02VarFixed, {0.3}},
                               {.type = PARAM_TK02BRANCHRATES, .id = kTk02BranchRates, .tree = 0}}},
                    ClockCase{"Igr",
                              {{PARAM_IGRVAR, kIgrVarFixed, {0.3}},
                               {.type = PARAM_IGRBRANCHLENS, .id = kIgrBranchLens, .tree = 0}}}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel

/*
 * Runs the moves of relaxed clocks on fixed clock trees and compares long-run means with exact
 * ones. A test builds a bench, sets priors or events where it needs them, lists moves and expected
 * means, and calls Run last. Parameters without a move keep their starting values, so the expected
 * means follow from a few known numbers.
 */
#include "kestrel/moves/relaxed_clock.hpp"

#include <cmath>

#include <gtest/gtest.h>

#include "kestrel/moves/testing/move_bench.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

// Each parameter alone on a clock tree that stays as it is, with branches of 5 in all.
BenchModel ThreeTaxa(const std::vector<BenchParam>& params) {
  BenchModel model = ClockTree("((1:1,2:1):1,3:2)");
  model.params.insert(model.params.end(), params.begin(), params.end());
  return model;
}

MoveBench::Quantity SumOverEvents(KesFlt (*term)(const CppEvent&)) {
  // The term is captured by value, as the quantity is used after this function has returned.
  return [term](const ChainState& state) {
    KesFlt sum = 0.0;
    for (const BranchEvents& branch : state.Events(MoveBench::ParamOf(PARAM_CPPEVENTS))) {
      for (const CppEvent& event : branch) sum += term(event);
    }
    return sum;
  };
}

MoveBench::Quantity SquareOf(const MoveBench::Quantity& quantity) {
  return [quantity](const ChainState& state) { return std::pow(quantity(state), 2); };
}

TEST(RelaxedClockTest, RateEventsFollowTheirProcess) {
  MoveBench bench(ThreeTaxa({{PARAM_CPPRATE, kCppRateFixed, {0.5}},
                             {PARAM_CPPMULTDEV, kCppMultDevFixed, {0.4}},
                             {.type = PARAM_CPPEVENTS, .id = kCppEvents, .tree = 0}}));
  // Only the first of these changes the number of events. The others must leave its distribution
  // alone.
  for (const MoveFunction function : {Move_AddDeleteCPPEvent, Move_CPPEventPosition,
                                      Move_CPPRateMultiplierRnd, Move_CPPRateMultiplierMult}) {
    bench.Use(function, PARAM_CPPEVENTS);
  }
  // Five units of length with a rate of one half.
  const auto count = SumOverEvents([](const CppEvent& /*event*/) { return 1.0; });
  bench.ExpectMean("events", count, 2.5);
  // A Poisson count has a variance equal to its mean, here 2.5.
  bench.ExpectMean("squared events", SquareOf(count), 2.5 + 2.5 * 2.5);
  // Positions are uniform from 0 to 1, so they add 0.5 for each event: 2.5 * 0.5 = 1.25.
  bench.ExpectMean("positions", SumOverEvents([](const CppEvent& e) { return e.position; }), 1.25);
  // The logarithms have mean 0 and deviation 0.4, so each event adds 0.16 on average, which makes
  // 0.4 in all.
  bench.ExpectMean("squared log multipliers", SumOverEvents([](const CppEvent& event) {
                     return std::pow(std::log(event.rateMult), 2);
                   }),
                   2.5 * 0.16);
  bench.Run(400'000);
}

TEST(RelaxedClockTest, TheRateOfEventsFollowsTheirNumber) {
  MoveBench bench(ThreeTaxa({{PARAM_CPPRATE, kCppRateExponential, {1.0}},
                             {PARAM_CPPMULTDEV, kCppMultDevFixed, {0.4}},
                             {.type = PARAM_CPPEVENTS, .id = kCppEvents, .tree = 0}}));
  modelParams[0].cppRateExp = 2.0;
  // No move here changes these two events, so the rate has a fixed count to follow.
  GetParamEvents(MoveBench::ParamOf(PARAM_CPPEVENTS), 0, 0)[2] = {{0.2, 1.5}, {0.4, 1.0}};
  bench.Use(Move_CPPRate, PARAM_CPPRATE, {3.0});
  // Two events in five units of length: a gamma distribution.
  bench.ExpectMean("rate", bench.ValueOf(PARAM_CPPRATE), (1.0 + 2.0) / (2.0 + 5.0));
  bench.Run();
}

// A rate has its ancestor's as its mean, and a variance that grows with the branch.
TEST(RelaxedClockTest, RatesFollowThoseOfTheirAncestors) {
  MoveBench bench(ThreeTaxa({{PARAM_TK02VAR, kTk02VarFixed, {0.1}},
                             {.type = PARAM_TK02BRANCHRATES, .id = kTk02BranchRates, .tree = 0}}));
  bench.Use(Move_TK02BranchRate, PARAM_TK02BRANCHRATES, {2.0});
  // Taxon 3 hangs from the top by one branch of length 2, taxon 1 by two branches of length 1.
  const auto near = bench.ValueOf(PARAM_TK02BRANCHRATES, 2);
  const auto far = bench.ValueOf(PARAM_TK02BRANCHRATES, 0);
  bench.ExpectMean("near rate", near, 1.0);
  bench.ExpectMean("far rate", far, 1.0);
  // One long step adds 2 * 0.1 to the mean square and two short ones add 0.1 each, so both rates
  // reach 1 + 0.2.
  bench.ExpectMean("squared near rate", SquareOf(near), 1.2);
  bench.ExpectMean("squared far rate", SquareOf(far), 1.2);
  bench.Run(400'000);
}

TEST(RelaxedClockTest, IndependentLengthsHaveGammaDistributions) {
  MoveBench bench(ThreeTaxa({{PARAM_IGRVAR, kIgrVarFixed, {0.2}},
                             {.type = PARAM_IGRBRANCHLENS, .id = kIgrBranchLens, .tree = 0}}));
  bench.Use(Move_IgrBranchLen, PARAM_IGRBRANCHLENS);
  const auto length = bench.SubValueOf(PARAM_IGRBRANCHLENS, 2);
  bench.ExpectMean("length", length, 2.0);
  // The variance is the length of the branch times 0.2, so 0.4 comes on top of the squared mean.
  bench.ExpectMean("squared length", SquareOf(length), 4.0 + 2.0 * 0.2);
  bench.Run();
}

TEST(RelaxedClockTest, VariancesFollowTheirPriors) {
  MoveBench lognormal(
      ThreeTaxa({{PARAM_TK02VAR, kTk02VarExponential, {0.2}},
                 {.type = PARAM_TK02BRANCHRATES, .id = kTk02BranchRates, .tree = 0}}));
  modelParams[0].tk02varExp = 5.0;
  lognormal.Use(Move_TK02BranchRate, PARAM_TK02BRANCHRATES, {2.0});
  lognormal.Use(Move_Nu, PARAM_TK02VAR, {3.0});
  // The mean of an exponential prior with rate 5. No data bind the branch rates, so the variance
  // keeps its prior although they move with it.
  lognormal.ExpectMean("variance", lognormal.ValueOf(PARAM_TK02VAR), 0.2);
  lognormal.Run(600'000);

  MoveBench gamma(ThreeTaxa({{PARAM_IGRVAR, kIgrVarUniform, {0.2}},
                             {.type = PARAM_IGRBRANCHLENS, .id = kIgrBranchLens, .tree = 0}}));
  modelParams[0].igrvarUni = {0.1, 0.5};
  gamma.Use(Move_IgrBranchLen, PARAM_IGRBRANCHLENS);
  gamma.Use(Move_IgrVar, PARAM_IGRVAR, {3.0});
  // The middle of the uniform prior from 0.1 to 0.5.
  gamma.ExpectMean("variance", gamma.ValueOf(PARAM_IGRVAR), 0.3);
  gamma.Run(600'000);
}

// Equal rates make a low variance likely, and that keeps them equal.
TEST(RelaxedClockTest, ALowVarianceIsNoTrap) {
  BenchModel model = ClockTree("(((1:1,2:1):1,(3:1,4:1):1):1,((5:1,6:1):1,(7:1,8:1):1):1)");
  // The start is 2000 times below the expected mean, and 14 branch rates can hold the variance
  // there.
  model.params.push_back({PARAM_TK02VAR, kTk02VarExponential, {1e-4}});
  model.params.push_back({.type = PARAM_TK02BRANCHRATES, .id = kTk02BranchRates, .tree = 0});
  MoveBench bench(model);
  modelParams[0].tk02varExp = 5.0;
  bench.Use(Move_TK02BranchRate, PARAM_TK02BRANCHRATES, {2.0});
  bench.Use(Move_Nu, PARAM_TK02VAR, {3.0});
  bench.ExpectMean("variance", bench.ValueOf(PARAM_TK02VAR), 0.2);
  // A chain that stayed low for much of this run would leave the mean well under 0.2.
  bench.Run(100'000);
}

TEST(RelaxedClockTest, WithoutEventsThereIsNothingToMove) {
  MoveBench bench(ThreeTaxa({{PARAM_CPPRATE, kCppRateFixed, {1.0}},
                             {PARAM_CPPMULTDEV, kCppMultDevFixed, {0.4}},
                             {.type = PARAM_CPPEVENTS, .id = kCppEvents, .tree = 0}}));
  // Nothing adds events here, so RandomEvent has to abort each try before it draws from an empty
  // range.
  bench.Use(Move_CPPEventPosition, PARAM_CPPEVENTS);
  bench.ExpectMean("events", SumOverEvents([](const CppEvent& /*event*/) { return 1.0; }), 0.0);
  bench.Run(100);
}

}  // namespace
}  // namespace kestrel

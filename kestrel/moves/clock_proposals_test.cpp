#include <gtest/gtest.h>

#include "kestrel/moves/branch_lengths.hpp"
#include "kestrel/moves/clock_nodes.hpp"
#include "kestrel/moves/clock_spr.hpp"
#include "kestrel/moves/clock_topology.hpp"
#include "kestrel/moves/testing/move_bench.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

struct ProposalCase {
  std::string name;
  MoveFunction function;
  std::vector<KesFlt> tuning = {};
  int tries = 300'000;
};

struct PriorCase {
  std::string name;
  int brlensId;
  std::vector<BenchClade> clades = {};
  std::vector<BenchClade> datedTips = {};
};

class ClockProposalsTest : public testing::TestWithParam<std::tuple<ProposalCase, PriorCase>> {};

TEST_P(ClockProposalsTest, SampleThePrior) {
  const auto& [proposal, prior] = GetParam();
  BenchModel model = ClockTree("(((1:1,2:1):1,3:2):1,4:3)", prior.brlensId);
  model.clades = prior.clades;
  model.datedTips = prior.datedTips;
  if (!prior.datedTips.empty()) model.trees[0] = "(((1:1,2:1):1,3:1.5):1,4:3)";
  model.sequences = {"AACA", "ACCA", "CAAC", "CCAC"};
  model.params.push_back({.type = PARAM_POPSIZE, .id = kPopSizeFixed, .values = {1.0}});
  MoveBench bench(model);
  modelParams[0].popSizeFix = 1.0;
  bench.Use(Move_NodeSliderClock, PARAM_BRLENS, {5.0});
  bench.Use(Move_TreeStretch, PARAM_BRLENS, {3.0});
  bench.Use(proposal.function, PARAM_TOPOLOGY, proposal.tuning);
  bench.ExpectClockTrees();
  bench.Run(proposal.tries);
}

const Calibration kFixedAge{.prior = CALIB_FIXED, .age = 1.0};
const Calibration kAgeRange{.prior = CALIB_UNIFORM, .max = 2.0, .min = 0.5};
const Calibration kHalf{.prior = CALIB_FIXED, .age = 0.5};

INSTANTIATE_TEST_SUITE_P(
    Priors, ClockProposalsTest,
    testing::Combine(
        testing::Values(ProposalCase{"NNI", Move_NNIClock},
                        ProposalCase{"ExtSPR", Move_ExtSPRClock, {0.6}},
                        ProposalCase{"ExtSS", Move_ExtSSClock, {0.8}},
                        ProposalCase{"ParsSPR", Move_ParsSPRClock, {0.1, 0.1}},
                        ProposalCase{"Local", Move_LocalClock}),
        testing::Values(PriorCase{"BirthDeath", kBrlensClockBirthDeath},
                        PriorCase{"FixedNode", kBrlensClockUniform, {{{1, 2}, kFixedAge}}},
                        PriorCase{"DatedNode", kBrlensClockCoalescence, {{{1, 2, 3}, kAgeRange}}},
                        PriorCase{"DatedTip", kBrlensClockUniform, {}, {{{3}, kHalf}}})),
    [](const auto& test) { return std::get<0>(test.param).name + std::get<1>(test.param).name; });

// It keeps no constraints.
INSTANTIATE_TEST_SUITE_P(
    Unconstrained, ClockProposalsTest,
    testing::Combine(testing::Values(ProposalCase{"SPR", Move_SPRClock, {10.0, 0.5}, 1'000'000}),
                     testing::Values(PriorCase{"Coalescence", kBrlensClockCoalescence},
                                     PriorCase{
                                         "DatedTip", kBrlensClockUniform, {}, {{{3}, kHalf}}})),
    [](const auto& test) { return std::get<0>(test.param).name + std::get<1>(test.param).name; });

}  // namespace
}  // namespace kestrel

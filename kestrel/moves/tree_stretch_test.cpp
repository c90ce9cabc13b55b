/*
 * Runs the tree stretch on small clock trees and compares what it samples with distributions
 * worked out by hand. A test describes a BenchModel, builds a MoveBench from it, fills in the
 * global modelParams, names the move and what to expect, and calls Run last, because the tries
 * happen there. Where the shape of the tree stays put, the mean height is compared. The
 * parameterized test adds a helper that changes the shape too, and compares whole clock trees.
 */
#include <cmath>

#include <gtest/gtest.h>

#include "kestrel/moves/branch_lengths.hpp"
#include "kestrel/moves/testing/move_bench.hpp"
#include "kestrel/moves/value_steps.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

// Interior nodes at 1, 2 and 3.
constexpr const char* kStretchedTree = "(((1:1,2:1):1,3:2):1,4:3)";

class TreeStretchTest : public testing::Test {
 protected:
  // Stretches keep the tree's shape: what is known is the distribution of its height.
  static void ExpectHeight(MoveBench& bench, KesFlt mean) {
    bench.Use(Move_TreeStretch, PARAM_BRLENS, {2.0});
    bench.ExpectMean("height", MoveBench::RootDepth, mean);
  }
};

TEST_F(TreeStretchTest, FollowsTheCoalescent) {
  BenchModel model = ClockTree(kStretchedTree, kBrlensClockCoalescence);
  model.params.push_back({.type = PARAM_POPSIZE, .id = kPopSizeFixed, .values = {10.0}});
  model.params.push_back({.type = PARAM_CLOCKRATE, .id = kClockRateFixed, .values = {0.2}});
  MoveBench bench(model);
  // The clock rate stands both in the parameter and in the settings; the two must agree with the
  // 0.2 in the expected rate below.
  modelParams[0].clockRateFix = 0.2;
  // Waiting times of 1 with 4, 3 and 2 lineages, in units of the height: a gamma distribution.
  const KesFlt rate = (4 * 3 + 3 * 2 + 2 * 1) / 3.0 / 0.2 / (4.0 * 10.0);
  // The rate is 20 / 3 / 0.2 / 40 = 5/6. Three node ages grow together, which makes the shape of
  // the gamma distribution 3 and the mean height 3 / (5/6) = 3.6.
  ExpectHeight(bench, 3.0 / rate);
  bench.Run();
}

struct ProcessCase {
  std::string name;
  int brlensId;
  std::vector<BenchClade> clades = {};
};

class ClockTreesTest : public testing::TestWithParam<ProcessCase> {};

TEST_P(ClockTreesTest, StretchesSampleThePrior) {
  BenchModel model = ClockTree("(((1:1,2:1):1,3:2):1,4:3)", GetParam().brlensId);
  model.clades = GetParam().clades;
  model.params.push_back({.type = PARAM_POPSIZE, .id = kPopSizeFixed, .values = {1.0}});
  MoveBench bench(model);
  modelParams[0].popSizeFix = 1.0;
  bench.Use(Move_TreeStretch, PARAM_BRLENS, {2.0});
  // Stretches alone would never leave the first shape, so the helper has to reach the others.
  bench.UseHelper(ChangeClockTree, PARAM_BRLENS);
  bench.ExpectClockTrees();
  bench.Run(500'000);
}

const Calibration kFixedAge{.prior = CALIB_FIXED, .age = 1.0};
const Calibration kAgeRange{.prior = CALIB_UNIFORM, .max = 2.0, .min = 0.5};

// The start tree already obeys both calibrations: taxa 1 and 2 meet at age 1.0, the fixed one, and
// taxa 1 to 3 meet at 2.0, the upper limit of the range.
INSTANTIATE_TEST_SUITE_P(
    Priors, ClockTreesTest,
    testing::Values(ProcessCase{"Uniform", kBrlensClockUniform},
                    ProcessCase{"Coalescence", kBrlensClockCoalescence},
                    ProcessCase{"BirthDeath", kBrlensClockBirthDeath},
                    ProcessCase{"FixedNode", kBrlensClockUniform, {{{1, 2}, kFixedAge}}},
                    ProcessCase{"DatedNode", kBrlensClockCoalescence, {{{1, 2, 3}, kAgeRange}}}),
    [](const auto& test) { return test.param.name; });

TEST_F(TreeStretchTest, KeepsFixedAgesAndTheLimitsOfOthers) {
  BenchModel model = ClockTree(kStretchedTree);
  Calibration root{.prior = CALIB_OFFSETEXPONENTIAL, .offset = 2.5, .lambda = 2.0};
  model.clades = {{{1, 2, 3, 4}, root}};
  MoveBench bench(model);
  // The root's prior is an exponential shifted by its offset, with the mean 2.5 + 1 / 2.0 = 3.0.
  ExpectHeight(bench, 3.0);
  bench.Run();

  Calibration clade{.prior = CALIB_FIXED, .age = 1.0};
  model.clades = {{{1, 2}, clade}};
  MoveBench fixed(model);
  // This bench has no mean to meet; it makes 1000 tries while the age of a clade is held at 1.0.
  fixed.Use(Move_TreeStretch, PARAM_BRLENS);
  fixed.Run(1000);
}

TEST_F(TreeStretchTest, RelaxedClocksKeepTheirRates) {
  BenchModel model = ClockTree("((1:1,2:1):1,3:2)");
  model.params.push_back({.type = PARAM_IGRVAR, .id = kIgrVarFixed, .values = {0.05}});
  model.params.push_back({.type = PARAM_IGRBRANCHLENS, .id = kIgrBranchLens, .tree = 0});
  MoveBench bench(model);
  modelParams[0].treeAgePr = "Gamma";
  // Shape 20 and rate 10 give the mean height 20 / 10 = 2.0 expected below.
  modelParams[0].treeAgeGamma = {20.0, 10.0};
  ExpectHeight(bench, 2.0);
  // Varies the rate of one of the four branches. The effective length is scaled along with the
  // rate, so that both still describe the same branch length; as one free number changes,
  // ln(factor) enters the ratio once. The factor lies between exp(-0.5) = 0.61 and exp(0.5) =
  // 1.65.
  bench.UseHelper(
      [](Try& attempt) {
        const ParamRow row = attempt.now.Change(attempt.param);
        const int branch = RandomIndex(4, attempt.seed);
        const KesFlt factor = std::exp(RandomNumber(attempt.seed) - 0.5);
        row.values[branch] *= factor;
        row.subValues[branch] *= factor;
        attempt.lnProposalRatio = std::log(factor);
      },
      PARAM_IGRBRANCHLENS);
  // The branch of taxon 3 runs from the root to a tip, so its expected length is the mean height,
  // 2.0.
  bench.ExpectMean("effective length", bench.SubValueOf(PARAM_IGRBRANCHLENS, 2), 2.0);
  bench.Run();
}

TEST_F(TreeStretchTest, RateEventsKeepTheirPlaces) {
  BenchModel model = ClockTree("((1:1,2:1):1,3:2)");
  model.params.push_back({.type = PARAM_CPPRATE, .id = kCppRateFixed, .values = {2.0}});
  model.params.push_back({.type = PARAM_CPPMULTDEV, .id = kCppMultDevFixed, .values = {0.4}});
  model.params.push_back({.type = PARAM_CPPEVENTS, .id = kCppEvents, .tree = 0});
  MoveBench bench(model);
  modelParams[0].treeAgePr = "Gamma";
  modelParams[0].treeAgeGamma = {20.0, 10.0};
  // Two events are put on one branch. Each adds a power of the height to the density, and the
  // event rate 2.0 adds 2.0 * 2.5 to the rate of the gamma distribution: the mean falls from 20 /
  // 10 to 22 / 15 = 1.47.
  GetParamEvents(MoveBench::ParamOf(PARAM_CPPEVENTS), 0, 0)[2] = {{0.2, 1.5}, {0.4, 1.0}};
  // The length of the whole tree is 5/2 of its height.
  ExpectHeight(bench, (20.0 + 2.0) / (10.0 + 2.0 * 2.5));
  bench.Run();
}

}  // namespace
}  // namespace kestrel

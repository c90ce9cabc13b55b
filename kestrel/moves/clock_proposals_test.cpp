/*
 * Tests by simulation that the topology moves of clock trees leave the prior unchanged, with
 * constraints, calibrations, dated tips and relaxed clocks. The move under test runs beside two
 * moves for node depths, and the bench compares the sampled trees with expected values. Larger
 * trees are judged by their number of cherries. For relaxed clocks a helper redraws the branch
 * rates from their prior, so that the expected tree shapes and depths can be worked out without
 * them.
 */
#include <algorithm>
#include <cmath>

#include <gtest/gtest.h>

#include "kestrel/model/prior_terms.hpp"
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
  int tries = 250'000;
};

// The starting tree has to agree with the clades and dates of its case, for example a depth of 1
// for a clade whose age is fixed at 1.
struct PriorCase {
  std::string name;
  int brlensId;
  std::vector<BenchClade> clades = {};
  std::vector<BenchClade> datedTips = {};
  std::string tree = "(((1:1,2:1):1,3:2):1,4:3)";
};

// With a coalescent where the prior reads it.
BenchModel ClockTreeWithSites(const std::string& tree, int brlensId) {
  BenchModel model = ClockTree(tree, brlensId);
  model.sequences = {"AACA", "ACCA", "CAAC", "CCAC", "AAAA", "ACCC", "CACA", "ACAC", "CCCC"};
  // A tree has one tip more than it has commas, so three commas keep four sequences. The list
  // above allows up to nine tips.
  model.sequences.resize(std::ranges::count(tree, ',') + 1);
  model.params.push_back({.type = PARAM_POPSIZE, .id = kPopSizeFixed, .values = {1.0}});
  return model;
}

void UseProposals(MoveBench& bench, const ProposalCase& proposal) {
  modelParams[0].popSizeFix = 1.0;
  // These two change depths and leave the topology alone, so the tested move does not have to
  // reach all heights by itself.
  bench.Use(Move_NodeSliderClock, PARAM_BRLENS, {5.0});
  bench.Use(Move_TreeStretch, PARAM_BRLENS, {3.0});
  bench.Use(proposal.function, PARAM_TOPOLOGY, proposal.tuning);
}

class ClockProposalsTest : public testing::TestWithParam<std::tuple<ProposalCase, PriorCase>> {};

TEST_P(ClockProposalsTest, SampleThePrior) {
  const auto& [proposal, prior] = GetParam();
  BenchModel model = ClockTreeWithSites(prior.tree, prior.brlensId);
  model.clades = prior.clades;
  model.datedTips = prior.datedTips;
  MoveBench bench(model);
  UseProposals(bench, proposal);
  bench.ExpectClockTrees();
  bench.Run(proposal.tries);
}

const Calibration kFixedAge{.prior = CALIB_FIXED, .age = 1.0};
const Calibration kAgeRange{.prior = CALIB_UNIFORM, .max = 2.0, .min = 0.5};
const Calibration kHalf{.prior = CALIB_FIXED, .age = 0.5};

const std::vector<ProposalCase> kProposals = {{"NNI", Move_NNIClock},
                                              {"ExtSPR", Move_ExtSPRClock, {0.6}},
                                              {"ExtSS", Move_ExtSSClock, {0.8}},
                                              {"ParsSPR", Move_ParsSPRClock, {0.05, 0.1}},
                                              {"Local", Move_LocalClock}};
// Kept out of the common list, whose moves are also run with constrained clades.
const ProposalCase kSpr = {"SPR", Move_SPRClock, {10.0, 0.5}, 900'000};
// Tip 3 has the age 0.5, so its branch is 1.5 long where the branches of tips 1 and 2 add up to 2.
const PriorCase kDatedTip = {
    "DatedTip", kBrlensClockUniform, {}, {{{3}, kHalf}}, "(((1:1,2:1):1,3:1.5):1,4:3)"};

// Joins both names, as in "NNIBirthDeath", to tell the combinations apart.
std::string NameOf(const testing::TestParamInfo<ClockProposalsTest::ParamType>& test) {
  return std::get<0>(test.param).name + std::get<1>(test.param).name;
}

INSTANTIATE_TEST_SUITE_P(
    Priors, ClockProposalsTest,
    testing::Combine(
        testing::ValuesIn(kProposals),
        testing::Values(PriorCase{"BirthDeath", kBrlensClockBirthDeath},
                        PriorCase{"DatedNode", kBrlensClockCoalescence, {{{1, 2, 3}, kAgeRange}}},
                        PriorCase{"TwoClades",
                                  kBrlensClockUniform,
                                  {{{1, 2}, kFixedAge}, {{3, 4}}},
                                  {},
                                  "(((1:1,2:1):1,(3:1,4:1):1):1,5:3)"},
                        kDatedTip)),
    NameOf);

// It keeps no constraints.
INSTANTIATE_TEST_SUITE_P(
    Unconstrained, ClockProposalsTest,
    testing::Combine(testing::Values(kSpr),
                     testing::Values(PriorCase{"Coalescence", kBrlensClockCoalescence}, kDatedTip)),
    NameOf);

// No other branch has room for two of the shortest length.
TEST(ShortBranchesTest, MayLeaveASubtreeNoPlace) {
  // Both ways down from the top add up to 8e-9, so the tree starts as a proper clock tree. No
  // expected value is set; the point is that the move copes when it finds no place.
  MoveBench bench(ClockTreeWithSites("((1:4e-9,2:4e-9):4e-9,3:8e-9)", kBrlensClockCoalescence));
  bench.Use(Move_ParsSPRClock, PARAM_TOPOLOGY, {0.05, 0.1});
  bench.Run(1'000);
}

class LargerClockTreesTest : public testing::TestWithParam<ProposalCase> {};

// Counts the dividing nodes whose two children are both tips.
KesFlt NumCherries(const ChainState& state) {
  const auto isCherry = [](const TreeNode* node) {
    return node->left->left == nullptr && node->right->left == nullptr;
  };
  return static_cast<KesFlt>(std::ranges::count_if(MoveBench::TreeOf(state).intDownPass, isCherry));
}

// Every order in which lineages join is equally likely: a third as many cherries as tips.
TEST_P(LargerClockTreesTest, HaveTheRightShapes) {
  MoveBench bench(ClockTreeWithSites("(((1,2),(3,4)),((5,(6,7)),(8,9)))", kBrlensClockCoalescence));
  UseProposals(bench, GetParam());
  // Nine tips give 9 / 3 = 3 cherries.
  bench.ExpectMean("cherries", NumCherries, 3.0);
  bench.Run(GetParam().tries / 3);
}

INSTANTIATE_TEST_SUITE_P(Proposals, LargerClockTreesTest, testing::ValuesIn(kProposals),
                         [](const auto& test) { return test.param.name; });
INSTANTIATE_TEST_SUITE_P(Unconstrained, LargerClockTreesTest, testing::Values(kSpr),
                         [](const auto& test) { return test.param.name; });

// The draws below and the fixed parameters of the clock cases share these constants. They have to
// agree, or the redrawn clocks would not come from the prior that the bench evaluates.
constexpr KesFlt kEventRate = 0.7;
constexpr KesFlt kDeviation = 0.4;  // of events
constexpr KesFlt kVariance = 1.0;   // of rates

BranchEvents DrawEvents(KesFlt length, Seed& seed) {
  BranchEvents events;
  KesFlt position = 0.0;
  // Adds exponential waiting times as fractions of the branch. A length of 2 gives a mean step of
  // 1 / (0.7 * 2), about 0.71, and so 1.4 events on average. The events come out sorted by
  // position.
  while ((position -= std::log(RandomNumber(seed)) / kEventRate / length) < 1.0) {
    events.push_back({position, LogNormalRandomVariable(0.0, kDeviation, seed)});
  }
  return events;
}

// Draws a relaxed clock from its prior, given the tree.
void RedrawClock(Try& attempt) {
  const BinaryTree& tree = attempt.now.Tree(attempt.param);
  const ParamRow row = attempt.now.Change(attempt.param);
  // Goes from the top down, because the autocorrelated rate of a node is drawn around that of its
  // ancestor, which must be ready. The first two nodes in this order are the root and the one
  // below it, which get no draw.
  for (auto p = tree.allDownPass.rbegin() + 2; p != tree.allDownPass.rend(); ++p) {
    const TreeNode& node = **p;
    if (attempt.param.paramType == PARAM_CPPEVENTS) {
      row.events[node.index] = DrawEvents(node.length, attempt.seed);
    } else if (attempt.param.paramType == PARAM_TK02BRANCHRATES) {
      const KesFlt mean = row.values[node.anc->index];
      // Turns a mean and a variance into those of the logarithm. A mean of 1 and a length of 1
      // give ln 2, about 0.69, and half of it is subtracted below so that the mean of the rate
      // itself stays 1.
      const KesFlt lnVariance = std::log1p(kVariance * node.length / (mean * mean));
      row.values[node.index] = LogNormalRandomVariable(std::log(mean) - lnVariance / 2.0,
                                                       std::sqrt(lnVariance), attempt.seed);
    } else {
      KesFlt& length = row.subValues[node.index];
      // Shape over rate is the length by the clock, so the drawn length has that mean, and its
      // variance grows in proportion to it.
      length = GammaRandomVariable(attempt.seed, node.length / kVariance, 1.0 / kVariance);
      if (length < kMinBranchLength || length > kMaxBranchLength) attempt.abortMove = YES;
    }
  }
  // Leaves before the prior is evaluated for a length outside the limits.
  if (attempt.abortMove) return;
  // A draw from the prior does not depend on the former value, so the ratio is the old prior over
  // the new one. It cancels the change of the prior.
  attempt.lnProposalRatio =
      LnPriorTerm(attempt.param, attempt.before) - LnPriorTerm(attempt.param, attempt.now);
}

// The last parameter must be the one with the branch rates or events, since the test hands its
// type to RedrawClock.
struct ClockCase {
  std::string name;
  std::vector<BenchParam> params;
};

KesFlt SumOfDepths(const ChainState& state) {
  KesFlt sum = 0.0;
  for (const TreeNode* node : MoveBench::TreeOf(state).intDownPass) sum += node->nodeDepth;
  return sum;
}

class RelaxedClocksTest : public testing::TestWithParam<std::tuple<ProposalCase, ClockCase>> {};

TEST_P(RelaxedClocksTest, FollowTheTree) {
  const auto& [proposal, clock] = GetParam();
  BenchModel model = ClockTreeWithSites("(((1:1,2:1):1,3:2):1,4:3)", kBrlensClockUniform);
  model.params.insert(model.params.end(), clock.params.begin(), clock.params.end());
  MoveBench bench(model);
  UseProposals(bench, proposal);
  modelParams[0].treeAgePr = "Gamma";
  // The age of the tree has a mean of 20 / 10 = 2, which is the expected height below.
  modelParams[0].treeAgeGamma = {20.0, 10.0};
  bench.UseHelper(RedrawClock, clock.params.back().type);
  // The nodes below the root lie anywhere between it and the tips.
  bench.ExpectMean("cherries", NumCherries, 4.0 / 3.0);
  bench.ExpectMean("height", MoveBench::RootDepth, 2.0);
  // The top node has a mean depth of 2, and the two nodes below it lie halfway on average: 2 + 1 +
  // 1 = 4.
  bench.ExpectMean("sum of depths", SumOfDepths, 4.0);
  bench.Run(200'000);
}

INSTANTIATE_TEST_SUITE_P(
    Clocks, RelaxedClocksTest,
    testing::Combine(
        testing::Values(kProposals[0], kProposals[1]),
        testing::Values(
            ClockCase{"Events",
                      {{.type = PARAM_CPPRATE, .id = kCppRateFixed, .values = {kEventRate}},
                       {.type = PARAM_CPPMULTDEV, .id = kCppMultDevFixed, .values = {kDeviation}},
                       {.type = PARAM_CPPEVENTS, .id = kCppEvents, .tree = 0}}},
            ClockCase{"Autocorrelated",
                      {{.type = PARAM_TK02VAR, .id = kTk02VarFixed, .values = {kVariance}},
                       {.type = PARAM_TK02BRANCHRATES, .id = kTk02BranchRates, .tree = 0}}},
            ClockCase{"Independent",
                      {{.type = PARAM_IGRVAR, .id = kIgrVarFixed, .values = {kVariance}},
                       {.type = PARAM_IGRBRANCHLENS, .id = kIgrBranchLens, .tree = 0}}})),
    [](const auto& test) { return std::get<0>(test.param).name + std::get<1>(test.param).name; });

}  // namespace
}  // namespace kestrel

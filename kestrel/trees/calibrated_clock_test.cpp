/*
 * Tests how node ages, clock rate and branch lengths are fitted to calibrations. Some tests start
 * from calibrations alone and check the ages and lengths chosen for them; others fix the branch
 * lengths and check which clock rates agree with the dates. The fixture owns the calibrations that
 * the nodes point to and sets up the global model settings, which the code finds through the first
 * division of a tree. Nodes are named by index, tips first and the real root last.
 */
#include "kestrel/trees/calibrated_clock.hpp"

#include <limits>

#include <gmock/gmock.h>

#include "kestrel/records/model_params.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/clock_trees.hpp"
#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {
namespace {

using testing::DoubleEq;
using testing::DoubleNear;

// The upper bound when nothing limits the rate from above.
constexpr KesFlt kLargest = std::numeric_limits<KesFlt>::max();

Calibration Fixed(KesFlt age) {
  Calibration calibration;
  calibration.prior = CALIB_FIXED;
  calibration.age = age;
  return calibration;
}

Calibration Uniform(KesFlt min, KesFlt max) {
  Calibration calibration;
  calibration.prior = CALIB_UNIFORM;
  calibration.min = min;
  calibration.max = max;
  return calibration;
}

Calibration OffsetExponential(KesFlt offset, KesFlt lambda) {
  Calibration calibration;
  calibration.prior = CALIB_OFFSETEXPONENTIAL;
  calibration.offset = offset;
  calibration.lambda = lambda;
  return calibration;
}

class CalibratedClockTest : public testing::Test {
 protected:
  CalibratedClockTest() { modelParams.resize(1); }
  // Both are globals, so a fixed tree age or a constraint name would otherwise reach the next
  // test.
  ~CalibratedClockTest() override {
    modelParams.clear();
    constraints = {};
  }

  // Dates nodes by their index.
  TreePtr Dated(const char* text, const std::vector<std::pair<int, Calibration>>& calibrations) {
    TreePtr tree = TreeFrom(text);
    // The tree age prior is looked up in modelParams by this division.
    tree->divisions = {0};
    for (const auto& [node, calibration] : calibrations) {
      calibrations_.push_back(calibration);
      tree->nodes[node].isDated = YES;
      tree->nodes[node].calib = &calibrations_.back();
    }
    return tree;
  }

  // Nodes keep pointers to the elements. A deque leaves these in place as it grows at the end,
  // where a vector could move them.
  std::deque<Calibration> calibrations_;
  Seed seed_ = 321;
};

TEST_F(CalibratedClockTest, StartAgesMeetTheCalibrations) {
  // Node 5 joins tips 1 and 2, node 6 tip 3 with them, node 7 tips 4 and 5, node 8 is the root.
  const TreePtr tree =
      Dated("(((1,2),3),(4,5))",
            {{0, Fixed(2.0)}, {6, Uniform(3.0, 9.0)}, {7, OffsetExponential(4.0, 1.0)}});
  // Node 5 has no date: its oldest child is 2.0 and node 6 above it 3.0, which gives 2.0 + (3.0 -
  // 2.0) / 2. The rate only scales ages to depths, as in 6.0 * 0.1 for the root.
  EXPECT_EQ(InitCalibratedBrlens(*tree, seed_, 0.1), NO_ERROR);
  const auto age = [&tree](int node) { return tree->nodes[node].age; };
  EXPECT_EQ(age(0), 2.0);
  EXPECT_EQ(age(1), 0.0);
  EXPECT_EQ(age(6), 3.0);
  EXPECT_EQ(age(5), 2.5);  // between its dated neighbours
  EXPECT_EQ(age(7), 4.0);
  EXPECT_EQ(age(8), 6.0);  // half as old again as its oldest child
  EXPECT_THAT(tree->root->left->nodeDepth, DoubleEq(0.6));
  EXPECT_THAT(tree->nodes[7].length, DoubleNear(0.2, 1e-12));
  EXPECT_TRUE(IsClockSatisfied(*tree, 1e-9));
}

// Nodes 5 to 8 form a chain up to the root. The minimum of 1.0 for nodes 6 and 7 lies below node 5
// at 3.0, so they share the time up to 3.5: node 7 gets 3.0 + 0.5 / 2 = 3.25 and node 6 then
// 3.125.
TEST_F(CalibratedClockTest, EveryBranchTakesTime) {
  const TreePtr tree =
      Dated("((((1,2),3),4),5)",
            {{5, Fixed(3.0)}, {6, Uniform(1.0, 10.0)}, {7, Uniform(1.0, 4.0)}, {8, Fixed(3.5)}});
  EXPECT_EQ(InitCalibratedBrlens(*tree, seed_, 1.0), NO_ERROR);
  for (const TreeNode* node : tree->allDownPass) {
    // The real root has no branch, so its length is left out.
    if (node != tree->root && node->anc != tree->root) {
      EXPECT_GT(node->length, 0.0);
    }
  }
  EXPECT_EQ(tree->nodes[8].age, 3.5);
}

TEST_F(CalibratedClockTest, TheRootFollowsItsOwnPrior) {
  const auto rootAge = [this](const TreePtr& tree) {
    EXPECT_EQ(InitCalibratedBrlens(*tree, seed_, 1.0), NO_ERROR);
    return tree->root->left->age;
  };
  // Without any date the oldest child counts as 1.0, and the root is half as old again.
  EXPECT_EQ(rootAge(Dated("((1,2),3)", {})), 1.5);
  // Half as old again as 2.0 would be 3.0, which the calibration cuts to 2.5.
  EXPECT_EQ(rootAge(Dated("((1,2),3)", {{3, Fixed(2.0)}, {4, Uniform(0.0, 2.5)}})), 2.5);
  // The age is drawn, but never below 1.5 * 7.0.
  EXPECT_GT(rootAge(Dated("((1,2),3)", {{4, OffsetExponential(7.0, 1.0)}})), 7.0);
  modelParams[0].treeAgePr = "Fixed";
  modelParams[0].treeAgeFix = 5.0;
  // A fixed tree age takes the place of the 3.0 that node 3 would lead to.
  EXPECT_EQ(rootAge(Dated("((1,2),3)", {{3, Fixed(2.0)}})), 5.0);
}

TEST_F(CalibratedClockTest, LowRatesNeedOldTrees) {
  const TreePtr tree = TreeFrom("((1,2),3)");
  tree->divisions = {0};
  const auto start = [&](KesFlt rate) {
    EXPECT_EQ(InitCalibratedBrlens(*tree, seed_, rate), NO_ERROR);
    return tree->root->left->age;
  };
  // The shortest branch takes 0.75, and 0.75 * 1e-6 is still above the minimum length of 1e-8, so
  // the default age stays.
  EXPECT_EQ(start(1e-6), 1.5);
  // Here 0.75 * 2e-9 is too short, so the ages are found again with a root 0.1 expected
  // substitutions high.
  EXPECT_THAT(start(2e-9), DoubleEq(0.1 / 2e-9));
  for (const int node : {0, 2, 3}) EXPECT_GT(tree->nodes[node].length, 1e-8);
  // With a root age of 5e7 the longest branch allows rates up to 100 / 5e7 = 2e-6. A rate of 0.5
  // is far above that, so the tree starts afresh.
  MakeRoomForClockrate(*tree, 0.5);
  EXPECT_EQ(tree->root->left->age, 1.5);
}

TEST_F(CalibratedClockTest, RefusesAgesThatExcludeEachOther) {
  constraints.constraintNames = {"apes"};
  // A maximum equal to the age of a child is refused too, since the branch between them would take
  // no time.
  const TreePtr tree = Dated("((1,2),3)", {{0, Fixed(2.0)}, {3, Uniform(1.0, 2.0)}});
  tree->nodes[3].lockId = 0;
  testing::internal::CaptureStdout();
  EXPECT_EQ(InitCalibratedBrlens(*tree, seed_, 1.0), ERROR);
  // For the root the message needs no constraint name, so lockId stays unset.
  EXPECT_EQ(
      InitCalibratedBrlens(*Dated("((1,2),3)", {{2, Fixed(2.0)}, {4, Fixed(1.0)}}), seed_, 1.0),
      ERROR);
  modelParams[0].treeAgePr = "Fixed";
  EXPECT_EQ(InitCalibratedBrlens(*Dated("((1,2),3)", {{2, Fixed(2.0)}}), seed_, 1.0), ERROR);
  EXPECT_EQ(InitCalibratedBrlens(*TreeFrom("((1,2),3,4)"), seed_, 1.0), ERROR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   Calibration inconsistency for node 'apes'\n"
            "   Calibration inconsistency for root node\n"
            "   Calibration inconsistency for root node\n"
            "   Tree is unrooted\n");
}

struct RateCase {
  std::string name;
  std::vector<std::pair<int, Calibration>> calibrations;
  KesFlt min, max;  // of the clock rate
  KesFlt rootAge;
};
// The fixture already derives from testing::Test, so only the parameter interface is added.
class RateTest : public CalibratedClockTest, public testing::WithParamInterface<RateCase> {};

// The clade of tips 1 and 2 has height 1, the root 3.
TEST_P(RateTest, FixedLengthsLeaveARangeOfRates) {
  const TreePtr tree = Dated("((1:1,2:1):2,3:3)", GetParam().calibrations);
  KesFlt min = 0.0;
  KesFlt max = 0.0;
  ASSERT_TRUE(IsCalibratedClockSatisfied(*tree, min, max, 1e-6));
  EXPECT_THAT(min, DoubleEq(GetParam().min));
  EXPECT_THAT(max, DoubleEq(GetParam().max));
  // Ages use the lowest rate if there is one, else half the highest, else 1. For "Minimum" that is
  // 0.2 / 2, and 3 / 0.1 = 30.
  EXPECT_THAT(tree->root->left->age, DoubleEq(GetParam().rootAge));
  EXPECT_EQ(tree->root->left->nodeDepth, 3.0);
}
// Each bound is a difference in height over a difference in age. In "Interval" the clade is 1
// above the tips, so ages 5 to 10 give rates 1 / 5 down to 1 / 10. In "Two" the root at 20 or
// older lowers the upper bound to 3 / 20 = 0.15, while its maximum asks for no more than 3 / 40
// and leaves 0.1 as the lower one.
INSTANTIATE_TEST_SUITE_P(
    Calibrations, RateTest,
    testing::Values(
        RateCase{"None", {}, 0.0, kLargest, 3.0},
        RateCase{"OneAge", {{3, Fixed(10.0)}}, 0.1, 0.1, 30.0},
        RateCase{"Interval", {{3, Uniform(5.0, 10.0)}}, 0.1, 0.2, 30.0},
        RateCase{"Minimum", {{3, OffsetExponential(5.0, 1.0)}}, 0.0, 0.2, 30.0},
        RateCase{"Two", {{3, Uniform(5.0, 10.0)}, {4, Uniform(20.0, 40.0)}}, 0.1, 0.15, 30.0}),
    [](const auto& test) { return test.param.name; });

TEST_F(CalibratedClockTest, SomeLengthsFitNoRate) {
  for (const std::vector<std::pair<int, Calibration>>& calibrations :
       std::vector<std::vector<std::pair<int, Calibration>>>{
           {{3, Fixed(10.0)}, {4, Fixed(20.0)}},                    // 30 is needed
           {{3, Fixed(10.0)}, {4, Uniform(1.0, 5.0)}},              // the root is younger
           {{0, Fixed(2.0)}, {3, OffsetExponential(5.0, 1.0)}}}) {  // tip 1 lies in the present
    const TreePtr tree = Dated("((1:1,2:1):2,3:3)", calibrations);
    KesFlt min = 0.0;
    KesFlt max = 0.0;
    testing::internal::CaptureStdout();
    EXPECT_FALSE(IsCalibratedClockSatisfied(*tree, min, max, 1e-6));
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "   Branch lengths do not satisfy the calibration(s)\n");
    // Bounds in the wrong order stand for no rate at all.
    EXPECT_GT(min, max);
  }
}

// 0.1 + 0.2 is a little more than 0.15 + 0.15.
TEST_F(CalibratedClockTest, RoundingMakesNoTipOlder) {
  // Tips 3 and 4 thus seem slightly higher than tips 1 and 2, and a tiny rate could stretch that
  // gap to 5 units of time. Heights this close count as equal, so the ages 5 and 0 contradict each
  // other.
  const TreePtr tree = Dated("((1:.1,2:.1):.2,(3:.15,4:.15):.15)", {{2, Fixed(5)}, {3, Fixed(5)}});
  KesFlt min = 0.0;
  KesFlt max = 0.0;
  testing::internal::CaptureStdout();
  EXPECT_FALSE(IsCalibratedClockSatisfied(*tree, min, max, 1e-6));
  testing::internal::GetCapturedStdout();
}

TEST_F(CalibratedClockTest, DepthsReachThePresentWhenAllTipsAreFossils) {
  const TreePtr tree = Dated("(1:1,2:3)", {{0, Fixed(12.0)}, {1, Fixed(8.0)}});
  KesFlt min = 0.0;
  KesFlt max = 0.0;
  ASSERT_TRUE(IsCalibratedClockSatisfied(*tree, min, max, 1e-6));
  // Tip 1 lies 2 higher than tip 2 and is 4 older, which leaves 2 / 4 as the only rate.
  EXPECT_EQ(min, 0.5);
  EXPECT_EQ(tree->nodes[1].age, 8.0);
  EXPECT_EQ(tree->nodes[0].age, 12.0);
  // The root is 3 / 0.5 = 6 older than the deepest tip at 8, hence 14. Depths count from the
  // present, not from that tip.
  EXPECT_EQ(tree->root->left->nodeDepth, 0.5 * 14.0);
  EXPECT_TRUE(IsClockSatisfied(*tree, 1e-6));
}

TEST_F(CalibratedClockTest, LengthsOrAgesFollowTheClockRate) {
  const TreePtr tree =
      Dated("((1:1,2:1):1,3:2)", {{0, Fixed(5.0)}, {1, Fixed(5.0)}, {2, Fixed(5.0)}});
  tree->userBrlens = YES;
  // With fixed lengths the root is 2 / 0.5 = 4 older than the tips at 5.
  UpdateTreeWithClockrate(*tree, 0.5);
  EXPECT_EQ(tree->nodes[0].age, 5.0);
  EXPECT_EQ(tree->nodes[0].nodeDepth, 2.5);
  EXPECT_EQ(tree->root->left->age, 9.0);
  tree->userBrlens = NO;
  // Now the ages stay and the lengths follow: (9 - 5) * 0.25 = 1 for tip 3.
  UpdateTreeWithClockrate(*tree, 0.25);
  EXPECT_EQ(tree->nodes[0].nodeDepth, 1.25);
  EXPECT_EQ(tree->root->left->age, 9.0);
  EXPECT_EQ(tree->nodes[2].length, 1.0);
}

TEST_F(CalibratedClockTest, FreeAgesOnlyBoundTheBranches) {
  const TreePtr tree = TreeFrom("((1,2),3)");
  tree->nodes[0].age = tree->nodes[1].age = tree->nodes[2].age = 0.0;
  tree->nodes[3].age = 9.5;
  tree->nodes[4].age = 10.0;
  KesFlt min = 0.0;
  KesFlt max = 0.0;
  // The shortest branch, 0.5 from node 3 to the root, sets the lower bound, and the longest, 10
  // for tip 3, the upper one of 100 / 10.
  findAllowedClockrate(*tree, min, max);
  // The suffix matters: the shortest length is a float constant, which differs from the double
  // 1e-8 by more than DoubleEq allows.
  EXPECT_THAT(min, DoubleEq(1e-8F / 0.5));
  EXPECT_THAT(max, DoubleEq(10.0));
}

}  // namespace
}  // namespace kestrel

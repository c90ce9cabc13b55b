/*
 * Checks how the clock rate of a chain is moved into the range that its calibrated trees share, or
 * refused with a message. The fixture puts one division and its clock rate parameter into the
 * global tables, and MakeTrees turns ranges of rates into calibrated trees there. A test then sets
 * Rate(), calls UpdateClockRate and looks at the rate, the first tree's root age or a branch
 * length.
 */
#include "kestrel/model/clock_rate_start.hpp"

#include <gmock/gmock.h>

#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {
namespace {

// Chain 5 has trees of two tips with fixed branch lengths of 1, whose root is calibrated.
class ClockRateStartTest : public testing::Test {
 protected:
  static constexpr int kChain = 5;

  ClockRateStartTest() {
    modelParams.resize(1);
    modelSettings.resize(1);
    modelSettings[0].clockRateParam = &clockRate_;
    clockRate_.nValues = 1;
    chainStates.paramValues.Allocate(8, 1);
    modelParams[0].clockRatePr = "Normal";
  }
  // modelSettings points to clockRate_ and the trees point into calibrations_, so the global
  // tables are emptied here, before those members are destroyed.
  ~ClockRateStartTest() override {
    modelParams.clear();
    modelSettings.clear();
    chainStates = {};
    chainParams = {};
  }

  // Each tree allows the rates from `lower` to `upper`.
  void MakeTrees(const std::vector<std::pair<KesFlt, KesFlt>>& ranges) {
    chainStates.mcmcTree.Allocate(8, static_cast<int>(ranges.size()));
    calibrations_.clear();
    for (std::size_t i = 0; i < ranges.size(); ++i) {
      TreePtr tree = TreeFrom("(1:1,2:1)");
      tree->isClock = tree->isCalibrated = tree->userBrlens = YES;
      tree->divisions = {0};
      Calibration& calibration = calibrations_.emplace_back();
      calibration.prior = CALIB_UNIFORM;
      // The root lies at depth 1, so its age is 1 / rate and the bounds swap: rates from 1.5 to
      // 3.0 become ages from 1/3 to 2/3.
      calibration.min = 1.0 / ranges[i].second;
      calibration.max = 1.0 / ranges[i].first;
      tree->root->left->isDated = YES;
      tree->root->left->calib = &calibration;
      chainStates.mcmcTree.Row(kChain, 0)[i] = std::move(tree);
    }
  }

  KesFlt& Rate() { return GetParamVals(clockRate_, kChain, 0)[0]; }
  KesFlt RootAge() { return GetTreeFromIndex(0, kChain, 0).root->left->age; }

  // What is printed when the rate can't be set.
  std::string Refused(KesFlt requestedRate) {
    testing::internal::CaptureStdout();
    EXPECT_EQ(UpdateClockRate(kChain, requestedRate), ERROR);
    // A refusal leaves the rate at 0, even where it was 2.00005 before the call.
    EXPECT_EQ(Rate(), 0.0);
    return testing::internal::GetCapturedStdout();
  }

  Param clockRate_;
  // A deque, because the trees keep pointers to its elements: emplace_back would move those of a
  // vector.
  std::deque<Calibration> calibrations_;
};

TEST_F(ClockRateStartTest, UncalibratedTreesLeaveTheRateAlone) {
  Rate() = 7.0;
  EXPECT_EQ(UpdateClockRate(kChain, 3.0), NO_ERROR);
  EXPECT_EQ(Rate(), 7.0);
}

TEST_F(ClockRateStartTest, TheRateComesIntoTheRangeOfAllTrees) {
  // The ranges overlap from 1.5 to 2.0. A rate on either side of that, 1.0 or 2.5, ends up at the
  // lower end.
  MakeTrees({{0.5, 2.0}, {1.5, 3.0}});
  for (const KesFlt rate : {1.0, 2.5}) {
    Rate() = rate;
    EXPECT_EQ(UpdateClockRate(kChain, 0.0), NO_ERROR);
    EXPECT_THAT(Rate(), testing::DoubleEq(1.5));
    EXPECT_THAT(RootAge(), testing::DoubleEq(1.0 / 1.5));
  }
  // Too high by 0.00005, which is within the tolerance: the rate is kept as requested, not cut to
  // 2.0.
  EXPECT_EQ(UpdateClockRate(kChain, 2.00005), NO_ERROR);
  EXPECT_EQ(Rate(), 2.00005);
  EXPECT_EQ(Refused(2.1),
            "   ERROR: Calibrated trees require clockrate in range from 1.500000 to 2.000000, "
            "while requested clockrate is:2.100000 for run:1 chain:1.\n");
  MakeTrees({{0.5, 1.0}, {2.0, 3.0}});
  EXPECT_EQ(Refused(0.0),
            "   ERROR: Calibrated trees require uncomatable clockrates for run:1 chain:1.\n");
}

TEST_F(ClockRateStartTest, TinyRatesAreToldApart) {
  // The present rate is only 1e-8 below the range, so a comparison with a larger absolute
  // tolerance would wrongly let it stay.
  MakeTrees({{2e-8, 4e-8}});
  Rate() = 1e-8;
  EXPECT_EQ(UpdateClockRate(kChain, 0.0), NO_ERROR);
  EXPECT_THAT(Rate(), testing::DoubleEq(2e-8));
}

TEST_F(ClockRateStartTest, ARateWithoutLowerBoundStaysPositive) {
  MakeTrees({{0.1, 0.5}});
  calibrations_[0].prior = CALIB_OFFSETEXPONENTIAL;
  // An age of at least 2.0 allows rates up to 1 / 2.0 = 0.5, with 0 as the lower end. The expected
  // rate is half the upper bound.
  calibrations_[0].offset = 2.0;
  Rate() = 1.0;
  EXPECT_EQ(UpdateClockRate(kChain, 0.0), NO_ERROR);
  EXPECT_EQ(Rate(), 0.25);
}

TEST_F(ClockRateStartTest, AFixedPriorDecides) {
  modelParams[0].clockRatePr = "Fixed";
  modelParams[0].clockRateFix = 1.0;
  MakeTrees({{0.5, 2.0}});
  Rate() = 1.0;
  EXPECT_EQ(UpdateClockRate(kChain, 0.0), NO_ERROR);
  EXPECT_EQ(RootAge(), 1.0);
  EXPECT_EQ(Refused(1.2),
            "   ERROR: Requested clockrate:1.200000 does not match fixed clockrate prior "
            ":1.000000.\n");
  modelParams[0].clockRateFix = 3.0;
  // Even a negative request, which otherwise changes little, is refused when the fixed rate lies
  // outside the range.
  EXPECT_EQ(Refused(-1.0),
            "   ERROR: Calibrated trees require clockrate in range from 0.500000 to 2.000000, "
            "while clockrate prior is fixed to:3.000000 for run:1 chain:1.\n");
}

TEST_F(ClockRateStartTest, ALookLeavesFittingTreesAlone) {
  MakeTrees({{0.5, 2.0}});
  GetTreeFromIndex(0, kChain, 0).userBrlens = NO;
  BinaryTree& tree = GetTreeFromIndex(0, kChain, 0);
  tree.root->left->age = 3.0;
  tree.nodes[0].age = tree.nodes[1].age = 0.0;
  Rate() = 2.0;
  EXPECT_EQ(UpdateClockRate(kChain, -1.0), NO_ERROR);
  EXPECT_EQ(tree.nodes[0].length, 1.0);
  EXPECT_EQ(UpdateClockRate(kChain, 0.0), NO_ERROR);
  // Without user branch lengths the ages stay and the lengths follow: (3.0 - 0.0) * 2.0 = 6.0.
  EXPECT_EQ(tree.nodes[0].length, 6.0);
}

}  // namespace
}  // namespace kestrel

/*
 * Checks the table of site weights on a small data set: plain copies without reweighting, changed
 * rows with it, and the settings that are refused. The fixture writes only the first row into the
 * global records, FillNumSitesOfPat adds the others, and Row cuts one of them out for comparison.
 * The destructor resets the records and the seed, so that no test sees the changes of another.
 */
#include "kestrel/likelihood/site_weights.hpp"

#include <numeric>

#include <gmock/gmock.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::ElementsAreArray;

// 100 characters in four patterns, and a dummy; four chains in a run.
class SiteWeightsTest : public testing::Test {
 protected:
  SiteWeightsTest() {
    compressedData.numCompressedChars = 5;
    compressedData.numSitesOfPat = weights_;
  }
  ~SiteWeightsTest() override {
    compressedData = {};
    chainParams = {};
    analysis = {};
    settings.swapSeed = 1;
  }

  static std::vector<CondLikeFlt> Row(int row) {
    const auto first = compressedData.numSitesOfPat.begin() + 5 * row;
    return {first, first + 5};
  }

  std::vector<CondLikeFlt> weights_ = {0, 50, 30, 19, 1};
};

TEST_F(SiteWeightsTest, EveryPositionOfARunHasTheTrueWeights) {
  ASSERT_EQ(FillNumSitesOfPat(), NO_ERROR);
  for (int row = 0; row < 4; ++row) EXPECT_THAT(Row(row), ElementsAreArray(weights_));
  EXPECT_EQ(WeightRow(6), 0);
}

TEST_F(SiteWeightsTest, ReweightingLeavesTheColdChainAlone) {
  chainParams.weightScheme = {20.0, 10.0, 0.5};
  testing::internal::CaptureStdout();
  ASSERT_EQ(FillNumSitesOfPat(), NO_ERROR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   Reweighting of characters for chains 1 to 4\n"
            "      Decreasing weight of 20 characters\n"
            "      Increasing weight of 10 characters\n");
  EXPECT_THAT(Row(0), ElementsAreArray(weights_));
  for (int row = 1; row < 4; ++row) {
    const std::vector<CondLikeFlt> changed = Row(row);
    // 20 steps of 0.5 down and 10 up: 100 - 10 + 5 = 95.
    EXPECT_EQ(std::accumulate(changed.begin(), changed.end(), 0.0F), 95.0F);
    // The dummy has no weight, so it can't be drawn.
    EXPECT_EQ(changed[0], 0.0F);
    EXPECT_NE(changed, weights_);
  }
  EXPECT_NE(Row(1), Row(2));
  // Chain 6 is at position 2 of the second run, as 6 % 4 = 2.
  EXPECT_EQ(WeightRow(6), 2);

  ASSERT_EQ(FillNumSitesOfPat(), NO_ERROR);  // a second run starts from the true weights
  EXPECT_THAT(Row(0), ElementsAreArray(weights_));
}

// Each character is drawn once, also the one that is hard to find.
TEST_F(SiteWeightsTest, AllCharactersCanBeReweighted) {
  // All 100 characters are drawn, so the loop must also hit the pattern of weight 1. With a step
  // of 1 no weight can fall below 0.
  chainParams.weightScheme = {50.0, 50.0, 1.0};
  ASSERT_EQ(FillNumSitesOfPat(), NO_ERROR);
  // This would need 110 draws from 100 characters.
  chainParams.weightScheme = {60.0, 50.0, 1.0};
  EXPECT_EQ(FillNumSitesOfPat(), ERROR);
}

TEST_F(SiteWeightsTest, RefusesWhatHasNoMeaning) {
  // All 100 draws take away 2, which would bring the pattern of weight 50 to -50.
  chainParams.weightScheme = {100.0, 0.0, 2.0};  // weights below 0
  EXPECT_EQ(FillNumSitesOfPat(), ERROR);
  chainParams.weightScheme = {10.0, 0.0, 1.0};
  analysis.chainHasAdgamma = YES;
  EXPECT_EQ(FillNumSitesOfPat(), ERROR);
}

}  // namespace
}  // namespace kestrel

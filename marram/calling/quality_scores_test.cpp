/*
 * Checks the three quality passes on small hand-made calls. Only the quality and the gap quality
 * are filled in, and the expected numbers follow from the formulas.
 */
#include "marram/calling/quality_scores.hpp"

#include <gmock/gmock.h>

namespace marram {
namespace {

using testing::ElementsAre;

// The default gap quality lies far above a call quality of 30, so a gap lowers such calls only
// where a test sets it.
std::vector<MrmCall> MakeCalls(const std::vector<float>& qualities, float gapQuality = 100) {
  std::vector<MrmCall> calls;
  for (const float quality : qualities) {
    calls.emplace_back();
    calls.back().quality = quality;
    calls.back().gapQuality = gapQuality;
  }
  return calls;
}

std::vector<float> Qualities(const std::vector<MrmCall>& calls) {
  std::vector<float> qualities;
  for (const MrmCall& call : calls) qualities.push_back(call.quality);
  return qualities;
}

TEST(SmoothScoresTest, LowersOnlyWhatStandsOut) {
  auto calls = MakeCalls({10, 20, 12, 5, 12, 30});
  smoothMRMQscores(calls);
  // The ends take the mean with their neighbour, and 20 becomes 42 / 3 = 14. The inner 12, 5 and
  // 12 aren't above both neighbours and stay.
  EXPECT_THAT(Qualities(calls), ElementsAre(15, 14, 12, 5, 12, 21));
  calls = MakeCalls({7});
  smoothMRMQscores(calls);
  EXPECT_THAT(Qualities(calls), ElementsAre(7));
}

TEST(SmoothScoresTest, ComparesWithTwentyNeighboursInLongSequences) {
  // 31 calls make the shortest list in which the twenty neighbours are compared.
  std::vector<float> qualities(31, 10);
  qualities[15] = 30;
  qualities[2] = 30;
  auto calls = MakeCalls(qualities);
  smoothMRMQscores(calls);
  EXPECT_FLOAT_EQ(calls[15].quality, 20);
  // Two neighbours to the left, eighteen to the right with one that stands out.
  EXPECT_FLOAT_EQ(calls[2].quality, (30 + (19 * 10 + 30) / 20.0F) / 2);
  // The neighbours include the 30 at 15 and have a mean of 11; 10 isn't above 1.1 times that.
  EXPECT_FLOAT_EQ(calls[20].quality, 10);
}

struct CalibrationCase {
  std::string name;
  bool is3700, is377, is312, is164;
  double quality, gapQuality;  // of a call with 50 and 50
};
class CalibrateScoresTest : public testing::TestWithParam<CalibrationCase> {};

TEST_P(CalibrateScoresTest, FollowsTheInstrument) {
  const CalibrationCase& test = GetParam();
  Chromatogram instrument;
  instrument.is377Sequencer = test.is377;
  instrument.is312 = test.is312;
  instrument.is164 = test.is164;
  auto calls = MakeCalls({50}, 50);
  CalibrateScores(calls, instrument, test.is3700);
  EXPECT_NEAR(calls[0].quality, test.quality, 0.005);
  EXPECT_NEAR(calls[0].gapQuality, test.gapQuality, 0.005);
}

// Is3700 sets the 377 flag as well, which shows that the 3700 formula takes precedence.
INSTANTIATE_TEST_SUITE_P(
    Instruments, CalibrateScoresTest,
    testing::Values(CalibrationCase{"Other", false, false, false, false, 23.98, 36.76},
                    CalibrationCase{"Is3700", true, true, false, false, 24.50, 28.06},
                    CalibrationCase{"Is377", false, true, false, false, 27.16, 36.76},
                    CalibrationCase{"Software312", false, false, true, false, 29.10, 43.40},
                    CalibrationCase{"Software164", false, false, false, true, 21.65, 36.28}),
    [](const auto& test) { return test.param.name; });

TEST(CombineScoresTest, LowersBothSidesOfAPossibleGap) {
  auto calls = MakeCalls({30, 30, 30, -5});
  // This is the only gap quality below that of its call, so the third call keeps its 30.
  calls[0].gapQuality = 10;
  combineWithGapScore(calls);
  EXPECT_NEAR(calls[0].quality, 12.8, 0.05);
  EXPECT_NEAR(calls[1].quality, 12.8, 0.05);
  EXPECT_THAT(Qualities(calls), ElementsAre(testing::_, testing::_, 30, 0));
}

TEST(CombineScoresTest, KeepsTheBestCallsGood) {
  // 90 is below 106, so the gap does count, but the error stays under 1e-7 and the score stops at
  // 70.
  auto calls = MakeCalls({106, 106, 106}, 90);
  combineWithGapScore(calls);
  EXPECT_FLOAT_EQ(calls[0].quality, 70);
}

}  // namespace
}  // namespace marram

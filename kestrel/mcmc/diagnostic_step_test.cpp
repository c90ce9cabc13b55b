/*
 * Drives the periodic convergence diagnostics with scripted split statistics, so that only the
 * choice of samples and the report are under test. The fake splits note how many samples they are
 * told to remove and to count, while the fixture sets the schedule and captures what is printed.
 * Each test passes in a generation with its number of samples and checks the notes, the text or
 * the state of the run.
 */
#include "kestrel/mcmc/diagnostic_step.hpp"

#include <gmock/gmock.h>

#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

class FixedSplits : public SampledSplits {
 public:
  Status AddTree(int /*run*/, const Param& /*param*/, const std::string& /*line*/) override {
    return NO_ERROR;
  }
  Status AddEarlierSamples() override { return NO_ERROR; }
  std::optional<KesFlt> Deviation(int /*topology*/, int /*run*/, int /*otherRun*/) const override {
    return std::nullopt;
  }
  std::optional<KesFlt> LargestAverage() const override { return std::nullopt; }
  int NumSamples() const override { return numSamples; }
  Status RemoveSamples(int from, int to) override {
    // Samples are numbered from 1 and removed in unbroken ranges, so a removal has to start right
    // behind the one before.
    EXPECT_EQ(from, numRemoved + 1);
    numRemoved = to;
    return NO_ERROR;
  }
  std::vector<std::optional<KesFlt>> Deviations(int count) override {
    numCounted = count;
    return deviations;
  }
  void PrintComparisons() override {}

  int numSamples = 0;
  int numRemoved = 0;
  int numCounted = 0;
  std::vector<std::optional<KesFlt>> deviations = {0.2};
};

class DiagnosticStepTest : public testing::Test {
 protected:
  DiagnosticStepTest() {
    chainParams.numGen = 105;
    chainParams.diagnFreq = 50;
    chainParams.sampleFreq = 10;
  }
  // The settings are global, so values left here would reach the next test.
  ~DiagnosticStepTest() override { chainParams = {}; }

  void Run(int generation, int numSamples) {
    ASSERT_TRUE(step_.IsDue(generation));
    splits_.numSamples = numSamples;
    testing::internal::CaptureStdout();
    EXPECT_EQ(step_.Run(generation), NO_ERROR);
    printed_ = testing::internal::GetCapturedStdout();
  }

  ActiveRun run_;
  FixedSplits splits_;
  DiagnosticStep step_{run_, splits_};
  std::string printed_;
};

TEST_F(DiagnosticStepTest, CountsTheSamplesAfterTheBurnin) {
  EXPECT_FALSE(step_.IsDue(51));
  Run(50, 6);
  EXPECT_EQ(splits_.numCounted, 5);
  EXPECT_EQ(printed_, "\n   Average standard deviation of split frequencies: 0.200000\n");
  Run(105, 12);  // the last generation has a sample of its own
  // Generations 0, 10 and so on to 100 give 11 samples and 105 gives the twelfth; 3 are removed,
  // so 9 count.
  EXPECT_EQ(splits_.numRemoved, 3);
  EXPECT_EQ(splits_.numCounted, 9);
}

TEST_F(DiagnosticStepTest, WaitsForTheEndOfAFixedBurnin) {
  chainParams.relBurnin = NO;
  chainParams.burnin = 8;
  Run(50, 6);
  EXPECT_EQ(printed_, "");
  // The burn-in of 8 was longer than the 6 samples before. Now 11 - 8 = 3 are left to compare.
  Run(100, 11);
  EXPECT_EQ(splits_.numCounted, 3);
}

TEST_F(DiagnosticStepTest, SteppingStonesForgetWhatCameBefore) {
  chainParams.isSS = YES;
  run_.stepEnd = 72;
  step_.BeginBurnin();
  Run(50, 6);
  EXPECT_EQ(printed_, "");
  EXPECT_EQ(step_.EndBurnin(0), NO_ERROR);
  // 72 is no multiple of 50, but it ends the step. The 6 samples from the burn-in are forgotten,
  // which leaves 8 - 6 = 2.
  Run(72, 8);
  EXPECT_EQ(splits_.numCounted, 2);
}

TEST_F(DiagnosticStepTest, OnlyKnownFrequenciesCanConverge) {
  // One topology without a value holds back convergence, however small the other deviation is. It
  // is kept as -1.
  splits_.deviations = {0.01, std::nullopt};
  Run(50, 6);
  EXPECT_FALSE(run_.hasReachedStopVal);
  EXPECT_THAT(printed_, HasSubstr("for topology 1: 0.010000\n"));
  EXPECT_THAT(printed_, HasSubstr("for topology 2: NA (no splits above min. frequency)\n"));
  EXPECT_THAT(step_.LastDeviations(), testing::ElementsAre(0.01, -1.0));
  splits_.deviations = {0.01, 0.05};
  Run(100, 11);
  EXPECT_TRUE(run_.hasReachedStopVal);
}

}  // namespace
}  // namespace kestrel

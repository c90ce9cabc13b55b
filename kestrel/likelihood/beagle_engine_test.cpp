/*
 * Computes likelihoods through BEAGLE and holds them against a slow textbook computation of the
 * same model and site patterns, over several models, scaling schemes, rooted and unrooted trees
 * and both precisions. The choices for BEAGLE sit in the global `beagleSettings`, so a test writes
 * them before SetUp builds the data and the engine. After that a value from LogLike is either kept
 * with AcceptLikelihoods or dropped with ResetFlips before the next change. The tests of the
 * resources need no engine.
 */
#include "kestrel/likelihood/beagle_engine.hpp"

#include <cmath>

#include <gmock/gmock.h>

#include "kestrel/likelihood/beagle_resources.hpp"
#include "kestrel/likelihood/log_likelihood.hpp"
#include "kestrel/likelihood/testing/engine_test.hpp"
#include "kestrel/model/chain_copies.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

// The settings are global and outlive the fixture, so the destructor puts the defaults back for
// the tests that follow.
class BeagleTest : public EngineTest {
 protected:
  BeagleTest() {
    beagleSettings.tryToUseBEAGLE = YES;
    beagleSettings.beagleFlags = kBeagleCpu | kBeagleDouble;
  }
  ~BeagleTest() override { beagleSettings = {}; }
};

class BeagleModelTest : public BeagleTest, public testing::WithParamInterface<ModelCase> {};

TEST_P(BeagleModelTest, AgreesWithTheTextbookBeforeAndAfterChanges) {
  for (const int scheme : {BEAGLE_SCALE_ALWAYS, BEAGLE_SCALE_DYNAMIC}) {
    for (const bool isRooted : {NO, YES}) {
      SCOPED_TRACE(testing::Message() << "scheme " << scheme << " rooted " << isRooted);
      beagleSettings.beagleScalingScheme = scheme;
      const TextbookModel model = GetParam().setUp();
      // When BEAGLE can't take the division, the program's own kernels do, and they would agree
      // with the textbook too. The captured message proves that BEAGLE really did the work.
      testing::internal::CaptureStdout();
      const std::vector<SitePattern> sites = SetUp(13, 29, isRooted);
      EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("Using BEAGLE resource"));
      const KesFlt start = LogLike(State(), 0);
      AcceptLikelihoods();
      // The tolerance is relative: a value of -500 may be off by 5e-5.
      EXPECT_NEAR(start, Textbook(model, sites), 1e-7 * std::abs(start));

      ChainCopies copies(kSlot);
      // Each round changes one branch from the same accepted start, so an update that misses a
      // node on the way to the root shows up as a wrong value.
      for (const int node : {0, 14, 20}) {
        copies.Begin();
        copies.Now().Edit(*Info().brlensParam).nodes[node].length = 0.5;
        copies.FlagChanges();
        const KesFlt changed = LogLike(State(), 0);
        ASSERT_NEAR(changed, Textbook(model, sites), 1e-7 * std::abs(changed)) << node;
        // Reject goes with ResetFlips: one takes back the chain's parameters, the other the
        // engine's side of the change.
        copies.Reject();
        ResetFlips();
      }
      copies.Begin();
      // This flags a branch as changed but moves the value by far less than the tolerance. The
      // result must be that of the start again, which it wouldn't be if one of the rejected
      // changes had left something behind.
      copies.Now().Edit(*Info().brlensParam).nodes[1].length *= 1.0 + 1e-12;
      copies.FlagChanges();
      EXPECT_NEAR(LogLike(State(), 0), start, 1e-7 * std::abs(start));
      copies.Reject();
      ResetFlips();
    }
  }
}
INSTANTIATE_TEST_SUITE_P(Models, BeagleModelTest, testing::ValuesIn(EngineTest::AllModels()),
                         [](const auto& test) { return test.param.name; });

// Values far below the smallest number that a branch could hold, in both precisions.
TEST_F(BeagleTest, RescalesOnLargeTrees) {
  for (const long precision : {kBeagleSingle, kBeagleDouble}) {
    for (const int scheme : {BEAGLE_SCALE_ALWAYS, BEAGLE_SCALE_DYNAMIC}) {
      SCOPED_TRACE(testing::Message() << "precision " << precision << " scheme " << scheme);
      beagleSettings.beagleFlags = kBeagleCpu | precision;
      beagleSettings.beagleScalingScheme = scheme;
      const TextbookModel model = GtrWithGamma();
      const std::vector<SitePattern> sites = SetUp(500, 9);
      const KesFlt lnL = LogLike(State(), 0);
      // Looser than above, since a number in single precision carries about seven digits: -10000
      // may be off by 0.1 here.
      EXPECT_NEAR(lnL, Textbook(model, sites), 1e-5 * std::abs(lnL));
    }
  }
}

// One chain has branches so short that it needs scalers, the other has none of them.
TEST_F(BeagleTest, RejectedWeightsLeaveTheScalersAlone) {
  beagleSettings.beagleFlags = kBeagleCpu | kBeagleSingle;
  beagleSettings.beagleScalingScheme = BEAGLE_SCALE_DYNAMIC;
  chainParams.numChains = 2;
  chainParams.weightScheme = {20.0, 20.0, 1.0};
  GtrWithGamma();
  SetUp(30, 9);
  std::ranges::copy(chainStates.paramValues.Row(kSlot, 1),
                    chainStates.paramValues.Row(0, 0).begin());
  for (TreeNode* node : Tree().allDownPass) node->length = 1e-4;
  // Slot 0 comes last, so the engine has just worked on the other chain when `kSlot` is computed
  // again.
  for (const int slot : {kSlot, 0, 0}) {
    LogLike(CurrentState(slot), slot);
    AcceptLikelihoods();
  }
  // Nothing is flagged as changed from here on, so the two calls below have the same input.
  Info().touched = Info().allTouched = Info().cijkTouched = NO;
  const KesFlt other = LogLike(State(), 0);
  ResetFlips();
  EXPECT_LT(other, -60.0 * 9);
  // Equal to the last bit, not just near: the rejected call must not have altered anything that
  // the second one reads.
  EXPECT_EQ(LogLike(State(), 0), other);
}

TEST(BeagleResourcesTest, RefusesFlagsThatExcludeEachOther) {
  EXPECT_FALSE(BeagleCheckFlagCompatability(kBeagleGpu | kBeagleSse));
  EXPECT_FALSE(BeagleCheckFlagCompatability(kBeagleGpu | kBeagleOpenMp));
  // SSE is refused only beside a GPU.
  EXPECT_TRUE(BeagleCheckFlagCompatability(kBeagleCpu | kBeagleSse));
}

TEST(BeagleResourcesTest, ShowsWhatIsThere) {
  testing::internal::CaptureStdout();
  EXPECT_EQ(DoShowBeagle(), NO_ERROR);
  // The names are looked for with a space in front, as BeagleFlagNames puts one before each.
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              testing::AllOf(HasSubstr("Available resources reported by beagle library:\n"),
                             HasSubstr("\tResource 0:\n"), HasSubstr(" PROCESSOR_CPU")));
}

}  // namespace
}  // namespace kestrel

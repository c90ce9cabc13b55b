/*
 * Tests the choice and the tuning of proposals on small hand-made moves, and the reflection and
 * multiplication of values that the proposals build on. MoveChoiceTest sets up the global lists
 * for two divisions and two chains and empties them afterwards, so that no test sees what another
 * left.
 */
#include "kestrel/moves/move_choice.hpp"

#include <cmath>
#include <limits>

#include <gmock/gmock.h>

#include "kestrel/moves/value_steps.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

class MoveChoiceTest : public testing::Test {
 protected:
  MoveChoiceTest() {
    modelSettings.resize(2);
    // Only the second division belongs to the parameter, so only that one may be marked for
    // parsimony.
    param_.relParts = {1};
    chainStates.numGlobalChains = 2;
  }
  ~MoveChoiceTest() override {
    // The pointers in usedMoves go before the moves they point to.
    usedMoves.clear();
    moves.clear();
    modelSettings.clear();
    chainStates = {};
    chainParams = {};
  }

  // A proposal with its relative probabilities in the two chains.
  McmcMove& Add(KesFlt first, KesFlt second) {
    auto move = std::make_unique<McmcMove>();
    move->moveType = &type_;
    move->parm = &param_;
    move->chains.resize(2);
    move->chains[0].relProposalProb = first;
    move->chains[1].relProposalProb = second;
    // The reference stays good when more moves are added, because the list holds pointers to them.
    return *moves.emplace_back(std::move(move));
  }

  MoveType type_ = {.tuning = {{.minimum = 0.5, .maximum = 2.0}},
                    .autotuneFunction = AutotuneMultiplier,
                    .usesParsimony = YES};
  Param param_;
};

TEST_F(MoveChoiceTest, PicksByTheProbabilitiesOfTheChain) {
  Add(1.0, 1.0);
  // No chain wants this one, so two of the three moves are used.
  Add(0.0, 0.0);
  Add(3.0, 0.0);
  SetUsedMoves();
  ASSERT_EQ(usedMoves.size(), 2U);
  EXPECT_FALSE(modelSettings[0].parsMoveInUse);
  EXPECT_TRUE(modelSettings[1].parsMoveInUse);
  std::array<int, 2> picks{};
  Seed seed = 1;
  for (int i = 0; i < 4000; ++i) {
    ++picks[PickProposal(seed, 0)];
    // The second chain gives the last move no probability and must always pick the first.
    ASSERT_EQ(PickProposal(seed, 1), 0);
  }
  // A share of 1 / 4 makes 1,000 of 4,000 picks. The standard deviation is about 27, so 100 leaves
  // ample room.
  EXPECT_NEAR(picks[0], 1000, 100);
}

TEST_F(MoveChoiceTest, TunesAfterEachWholeBatch) {
  McmcMove& move = Add(1.0, 1.0);
  ChainMove& chain = move.chains[1];
  chain.targetRate = 0.25;
  chain.tuningParam[0] = 1.0;
  chainParams.tuneFreq = 4;
  // Three tries don't fill the batch of four, so the tuning value has to stay.
  for (const bool accepted : {YES, NO, YES}) CountTry(move, 1, accepted);
  EXPECT_EQ(chain.tuningParam[0], 1.0);
  CountTry(move, 1, NO);
  // Two of four were accepted, which is above the target of 0.25, so the value grows by the full
  // first step.
  EXPECT_EQ(chain.lastAcceptanceRate, 0.5);
  EXPECT_DOUBLE_EQ(chain.tuningParam[0], std::exp(0.01));
  EXPECT_EQ(chain.nTried, 0);
  EXPECT_EQ(chain.nTotTried, 4);

  chain.tuningParam[0] = 1.999;  // the next step would leave the range
  // 1.999 * exp(0.01) is about 2.019, beyond the maximum of 2.
  for (int i = 0; i < 4; ++i) CountTry(move, 1, YES);
  EXPECT_EQ(chain.tuningParam[0], 1.999);
  chainParams.autotune = NO;
  for (int i = 0; i < 4; ++i) CountTry(move, 1, NO);
  EXPECT_EQ(chain.tuningParam[0], 1.999);
}

TEST(AutotuneTest, WidensStepsThatAreAcceptedTooOften) {
  const auto tuned = [](AutotuneFunction function, KesFlt rate, int batch) {
    KesFlt value = 1.0;
    function(rate, 0.25, batch, value, 0.1, 10.0);
    return value;
  };
  EXPECT_GT(tuned(AutotuneSlider, 0.3, 1), 1.0);
  // A rate right at the target counts as too low and makes the steps smaller.
  EXPECT_LT(tuned(AutotuneSlider, 0.25, 1), 1.0);
  EXPECT_LT(tuned(AutotuneDirichlet, 0.3, 1), 1.0);  // concentrations
  EXPECT_GT(tuned(AutotuneDirichlet, 0.25, 1), 1.0);
  // From batch 10,000 on the step is 1 / sqrt(batch), here 0.001.
  EXPECT_DOUBLE_EQ(tuned(AutotuneMultiplier, 0.3, 1'000'000), std::exp(0.001));
}

TEST_F(MoveChoiceTest, AContinuedRunTunesOnWhereItWas) {
  Add(1.0, 1.0).chains[0].targetRate = 0.25;
  Add(3.0, 1.0);
  SetUsedMoves();
  // The first move has 1 of 4 parts of the probability: 2,500 tries, or 25 batches.
  ResumeAutotuning(0, 10'000);
  EXPECT_EQ(usedMoves[0]->chains[0].nBatches, 25);
  EXPECT_EQ(usedMoves[0]->chains[0].lastAcceptanceRate, 0.25);
  EXPECT_EQ(usedMoves[1]->chains[0].nBatches, 0);  // isn't tuned
}

TEST(ValueStepsTest, ReflectionsEndBetweenTheBounds) {
  // The overshoot is folded back: 2 above 10 gives 8. -23 takes two reflections, first to 23 and
  // then to -3, before a third gives 3.
  EXPECT_DOUBLE_EQ(Reflect(12.0, 0.0, 10.0), 8.0);
  EXPECT_DOUBLE_EQ(Reflect(-3.0, 0.0, 10.0), 3.0);
  EXPECT_DOUBLE_EQ(Reflect(-23.0, 0.0, 10.0), 3.0);
  // An infinite bound is never hit, so only the other one reflects.
  EXPECT_DOUBLE_EQ(Reflect(12.0, -std::numeric_limits<KesFlt>::infinity(), 10.0), 8.0);
  Seed seed = 1;
  for (int i = 0; i < 100; ++i) {  // the widest step that autotuning can reach
    const KesFlt value = Multiply(1.0, 1e7, 1e-8, 100.0, seed);
    EXPECT_TRUE(value >= 1e-8 && value <= 100.0) << value;
  }
}

}  // namespace
}  // namespace kestrel

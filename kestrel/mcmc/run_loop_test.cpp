/*
 * Runs the generation loop with small services that record what they see: sums of tree lengths,
 * counts of tries or letters in a diary. The fixture has one chain in this process out of two, and
 * no data, so the likelihood stays at 0. Services write through references to variables of the
 * test, which must therefore outlive them. A second call of RunGenerations goes on from
 * run_.generation unless the test resets it.
 */
#include "kestrel/mcmc/run_loop.hpp"

#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "kestrel/base/processes.hpp"
#include "kestrel/moves/branch_lengths.hpp"
#include "kestrel/moves/move_choice.hpp"
#include "kestrel/moves/testing/move_bench.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/trees/binary_tree.hpp"

namespace kestrel {
namespace {

// One of two chains of a run without data.
class RunLoopTest : public testing::Test {
 protected:
  RunLoopTest() : bench_(UnrootedTree("(1,2,3)")) {
    chainStates.numGlobalChains = 2;
    chainParams.numChains = 2;
    bench_.Use(Move_BrLen, PARAM_BRLENS, {5.0});
    // Comes after Use, so that the move is among the used ones from which the loop picks.
    SetUsedMoves();
    // Two entries for one chain, because the loop indexes them by chain id and a test gives the
    // chain id 1.
    run_.maxLnL0.assign(2, -1e8);
    run_.chains.emplace_back(0);
  }

  MoveBench bench_;
  ActiveRun run_;
  Seed seed_ = 1;
};

class TreeLengthSum : public RunService {
 public:
  explicit TreeLengthSum(KesFlt& sum) : sum_(sum) {}
  bool IsDue(int /*generation*/) const override { return YES; }
  Status Run(int /*generation*/) override {
    sum_ += TreeLen(GetTreeFromIndex(0, 0, chainStates.state[0]));
    return NO_ERROR;
  }

 private:
  KesFlt& sum_;
};

TEST_F(RunLoopTest, HeatFlattensThePrior) {
  chainStates.chainId = {1};
  chainParams.chainTemp = 1.0;  // heat 1/2: branch lengths with half the rate
  chainParams.numGen = 200'000;
  KesFlt sum = 0.0;
  RunServices services;
  services.push_back(std::make_unique<TreeLengthSum>(sum));
  ASSERT_EQ(RunGenerations(run_, services, seed_), NO_ERROR);
  EXPECT_EQ(run_.generation, 200'000);
  EXPECT_NEAR(sum / chainParams.numGen, 3 * 0.2, 0.03);
  // Without data each likelihood is 0, which replaces the starting value of the chain that ran.
  // The other chain has no slot here and keeps its -1e8.
  EXPECT_EQ(run_.maxLnL0[1], 0.0);
  EXPECT_EQ(run_.maxLnL0[0], -1e8);
}

// Notes after each generation how often the chain has tried the first proposal.
class ChoiceNotes : public RunService {
 public:
  ChoiceNotes(std::vector<int>& notes, int chainId) : notes_(notes), chainId_(chainId) {}
  bool IsDue(int /*generation*/) const override { return YES; }
  Status Run(int /*generation*/) override {
    // One such count per generation shows the whole sequence of choices: it rises exactly when the
    // first proposal was picked.
    notes_.push_back(usedMoves[0]->chains[chainId_].nTotTried);
    return NO_ERROR;
  }

 private:
  std::vector<int>& notes_;
  int chainId_;
};

TEST_F(RunLoopTest, OnlyChainsOfARunOnSeveralProcessesChooseAlike) {
  bench_.Use(Move_BrLen, PARAM_BRLENS, {1.0});
  chainParams.numGen = 100;
  // The proposals of a chain that is alone on its process.
  const auto choose = [this](int chainId) {
    // Has to follow the added move, of which the fixture's call knew nothing. With two moves there
    // is a choice to compare.
    SetUsedMoves();
    chainStates.chainId = {chainId};
    run_.generation = 0;
    // Both calls start from the same shared seed, as the processes of one analysis would, while
    // the chain's own seed differs.
    run_.choiceSeed = 1;
    Seed own = chainId + 1;
    std::vector<int> notes;
    RunServices services;
    services.push_back(std::make_unique<ChoiceNotes>(notes, chainId));
    EXPECT_EQ(RunGenerations(run_, services, own), NO_ERROR);
    return notes;
  };
  // On one process the choice comes from the chain's own seed, so the sequences differ.
  EXPECT_NE(choose(0), choose(1)) << "one process";
  processes.num_procs = 2;
  // With two processes the loop draws one number per run, and chains 0 and 1 are both in run 0.
  EXPECT_EQ(choose(0), choose(1));
  chainParams.numChains = 1;
  chainParams.numRuns = 2;
  // With one chain per run, chain 1 is in run 1 and uses the second number drawn in each
  // generation.
  EXPECT_NE(choose(0), choose(1)) << "two runs";
  processes = {};
}

// Writes its letter into a diary.
class Diarist : public RunService {
 public:
  Diarist(std::string& diary, char letter, int frequency)
      : diary_(diary), letter_(letter), frequency_(frequency) {}

  bool IsDue(int generation) const override { return generation % frequency_ == 0; }
  Status Run(int generation) override {
    diary_ += letter_;
    // The letter is written before the failure is returned, so the diary also shows the call that
    // failed.
    return generation == failsAt ? ERROR : NO_ERROR;
  }
  Checks ErrorChecks() const override { return checks; }

  int failsAt = -1;
  Checks checks;

 private:
  std::string& diary_;
  char letter_;
  int frequency_;
};

TEST_F(RunLoopTest, ServicesFollowInOrderUntilACheckFindsAFailure) {
  std::string diary;
  auto swaps = std::make_unique<Diarist>(diary, 'w', 1);
  auto samples = std::make_unique<Diarist>(diary, 's', 2);
  swaps->failsAt = 5;
  // The samples ask for a check before and after they run. The swaps have no messages, so their
  // failure is only remembered.
  samples->checks = {"Aborting run.\n", "Aborting run.\n"};
  RunServices services;
  services.push_back(std::move(swaps));
  services.push_back(std::move(samples));

  chainParams.numGen = 4;
  ASSERT_EQ(RunGenerations(run_, services, seed_), NO_ERROR);
  // The swaps write in each generation, the samples in 2 and 4: w, ws, w, ws.
  EXPECT_EQ(diary, "wwswws");

  chainParams.numGen = 10;
  testing::internal::CaptureStdout();
  EXPECT_EQ(RunGenerations(run_, services, seed_), ERROR);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "   Aborting run.\n");
  // The swaps fail in generation 5, where no samples are due. In generation 6 they run once more,
  // and the check before the samples ends the loop, so no third "s" appears.
  EXPECT_EQ(diary, "wwswwsww");
}

}  // namespace
}  // namespace kestrel

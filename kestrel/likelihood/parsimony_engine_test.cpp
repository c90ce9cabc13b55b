/*
 * Checks the parsimony engine against a plain textbook count on random sites and trees of 12 taxa.
 * One test runs for several data types and follows a chain of random regrafts, accepted or
 * rejected by a coin toss, to show that stored node values stay in step with the tree. The other
 * checks that each position in the run uses its own row of site weights.
 */
#include <cmath>

#include <gtest/gtest.h>

#include "kestrel/likelihood/log_likelihood.hpp"
#include "kestrel/likelihood/run_preparation.hpp"
#include "kestrel/likelihood/testing/likelihood_test.hpp"
#include "kestrel/likelihood/testing/textbook_parsimony.hpp"
#include "kestrel/model/chain_copies.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/trees/testing/regraft.hpp"

namespace kestrel {
namespace {

struct DataCase {
  std::string name;
  int dataType;
  int states;
  bool isRooted;
};

class ParsimonyEngineTest : public LikelihoodTest, public testing::WithParamInterface<DataCase> {
 protected:
  static constexpr int kTips = 12;
  static constexpr int kSites = 150;

  // The character records are global and would otherwise leak into later tests.
  ~ParsimonyEngineTest() override { characters = {}; }

  // Takes an argument, so it is not the hook that the framework calls; each test calls it itself
  // before anything else.
  void SetUp(const DataCase& data) {
    ModelInfo& info = modelSettings[0];
    info.parsModelId = YES;
    info.dataType = data.dataType;
    info.numStates = modelParams[0].nStates = data.states;
    UseTree(RandomTree(kTips, data.isRooted, random_));
    sites_ = RandomSites(kSites, random_);
    UseSites(sites_);
    // Of standard characters, every second one has three states.
    characters.charInfo.resize(kSites + 1);
    // Column 0 precedes the sites, hence one entry more than there are sites: site i has character
    // i + 1.
    for (int i = 0; i <= kSites; ++i) {
      compressedData.origChar.push_back(i);
      characters.charInfo[i].numStates = i % 2 == 0 ? 3 : data.states;
    }
    ASSERT_EQ(SetUpLikelihoods(), NO_ERROR);
    TouchAllPartitions();
  }

  // The score from its definition, with no stored values. Rows of weights are 151 long, so site 0
  // in row 1 is found at 1 * 151 + 0 + 1 = 152.
  KesFlt Expected(int weightRow = 0) const {
    KesFlt lnL = 0.0;
    for (int i = 0; i < kSites; ++i) {
      const bool hasOwnStates = modelSettings[0].dataType == STANDARD;
      const int states =
          hasOwnStates ? characters.charInfo[i + 1].numStates : modelSettings[0].numStates;
      const KesFlt weight = compressedData.numSitesOfPat[weightRow * (kSites + 1) + i + 1];
      lnL -= weight * (1 + TextbookParsimony(sites_[i]).Length(Tree())) * std::log(states);
    }
    return lnL;
  }

  std::mt19937 random_{1};
  std::vector<SitePattern> sites_;
};

TEST_P(ParsimonyEngineTest, FollowsAcceptedAndRejectedTrees) {
  SetUp(GetParam());
  ASSERT_NEAR(LogLike(State(), 0), Expected(), 1e-6);
  AcceptLikelihoods();
  ChainCopies copies(kSlot);
  for (int i = 0; i < 200; ++i) {
    copies.Begin();
    BinaryTree& tree = copies.Now().Edit(*modelSettings[0].brlensParam);
    Regraft(tree, tree.nodes[random_() % tree.nNodes], tree.nodes[random_() % tree.nNodes]);
    copies.FlagChanges();
    // Compared before the coin toss, so a rejection that failed to restore the old node values
    // shows up in a later round.
    ASSERT_NEAR(LogLike(State(), 0), Expected(), 1e-6) << i;
    if (random_() % 2 == 0) {
      copies.Accept();
      AcceptLikelihoods();
    } else {
      // The tree and the engine's values must go back together, or the next evaluation would start
      // from nodes of another tree.
      copies.Reject();
      ResetFlips();
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Data, ParsimonyEngineTest,
                         testing::Values(DataCase{"Nucleotides", DNA, 4, NO},
                                         DataCase{"NucleotidesWithClock", DNA, 4, YES},
                                         DataCase{"AminoAcids", PROTEIN, 20, NO},
                                         DataCase{"StandardCharacters", STANDARD, 5, NO}),
                         [](const auto& test) { return test.param.name; });

TEST_F(ParsimonyEngineTest, CountsTheWeightsOfEachPositionInTheRun) {
  chainParams.numChains = 2;
  chainParams.weightScheme = {20.0, 20.0, 1.0};
  SetUp({"", DNA, 4, NO});
  // If both rows gave the same score, the checks below could not tell which one was used.
  EXPECT_NE(Expected(0), Expected(1));
  EXPECT_NEAR(LogLike(State(), 1), Expected(1), 1e-6);
  // Asks for the other row without a new evaluation, on the nodes that the call before has
  // computed.
  EXPECT_NEAR(LogLikeWithWeights(State(), 0), Expected(0), 1e-6);
}

}  // namespace
}  // namespace kestrel

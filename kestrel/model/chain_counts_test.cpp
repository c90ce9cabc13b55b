/*
 * Checks that chains which survive a change of the counts keep their values and that added ones
 * begin with defaults. The fixture writes a different number into each chain's shape and into the
 * first move's probability, and the helpers read them back for all chains, with 0 for a default.
 * Tree names are read as numbers in the same way, and each tree's consistency is checked along
 * with them.
 */
#include "kestrel/model/chain_counts.hpp"

#include <functional>

#include <gmock/gmock.h>

#include "kestrel/model/tree_consistency.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {
namespace {

using testing::Each;
using testing::ElementsAre;

// Three runs of two chains, each marked with its number from 1.
class ChainCountsTest : public KestrelTest {
 protected:
  ChainCountsTest() {
    EXPECT_EQ(Execute(DataBlock({"ape ACGT", "bat ACGT", "cat ACGT", "dog ACGT"}) +
                      "lset rates=gamma;\nmcmcp nruns=3 nchains=2;"),
              NO_ERROR);
    for (int chain = 0; chain < chainStates.numGlobalChains; ++chain) {
      // Only copy 0 is marked, and the helpers read that copy too.
      GetParamVals(*modelSettings[0].shape, chain, 0)[0] = chain + 1;
      moves[0]->chains[chain].relProposalProb = chain + 1;
    }
  }

  // What the chains have been marked with; new chains have none.
  static std::vector<int> Marks() {
    return OfAllChains([](int chain) {
      const KesFlt shape = GetParamVals(*modelSettings[0].shape, chain, 0)[0];
      // A mark equal to the start value would be taken for a new chain, so marks have to stay away
      // from it.
      return shape == kStartShape ? 0 : static_cast<int>(shape);
    });
  }
  static std::vector<int> MoveMarks() {
    return OfAllChains([](int chain) {
      const KesFlt prob = moves[0]->chains[chain].relProposalProb;
      return prob == moves[0]->moveType->defaultProbability ? 0 : static_cast<int>(prob);
    });
  }
  static std::vector<int> TreeNumbers() {
    return OfAllChains([](int chain) {
      const BinaryTree& tree = GetTree(*modelSettings[0].brlensParam, chain, 0);
      EXPECT_TRUE(IsTreeConsistent(*modelSettings[0].brlensParam, {chain, 0}));
      // Removing the prefix works only while there is a single tree per chain; with more, the name
      // carries the number of the tree as well.
      return std::stoi(tree.name.substr(std::string("mcmc.tree_").size()));
    });
  }

 private:
  static constexpr KesFlt kStartShape = 100.0;

  static std::vector<int> OfAllChains(const std::function<int(int chain)>& function) {
    std::vector<int> values;
    for (int i = 0; i < chainStates.numGlobalChains; ++i) values.push_back(function(i));
    return values;
  }
};

TEST_F(ChainCountsTest, RunsComeAndGoAtTheEnd) {
  // Only run 0 is left, with chains 0 and 1 and their marks.
  ASSERT_EQ(ChangeNumRuns(3, 1), NO_ERROR);
  EXPECT_THAT(Marks(), ElementsAre(1, 2));
  ASSERT_EQ(ChangeNumRuns(1, 2), NO_ERROR);
  EXPECT_THAT(Marks(), ElementsAre(1, 2, 0, 0));
  EXPECT_THAT(TreeNumbers(), ElementsAre(1, 2, 3, 4));
  // A change of runs sets up the moves anew, so even the chains that stay lose their marks here.
  EXPECT_THAT(MoveMarks(), Each(0));
}

TEST_F(ChainCountsTest, SaysWhenTargetRatesAreLost) {
  moves[0]->chains[0].targetRate = 0.5;
  // The first change in the first round prints the note and drops the target rate. The change back
  // and the whole second round then have nothing to report.
  for (const char* note : {"   NOTE: This resets the target rates of the proposals\n", ""}) {
    testing::internal::CaptureStdout();
    ASSERT_EQ(ChangeNumChains(2, 3), NO_ERROR);
    ASSERT_EQ(ChangeNumChains(3, 2), NO_ERROR);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), note);
  }
}

TEST_F(ChainCountsTest, ChainsComeAndGoInEveryRun) {
  // The first chain of each run stays: old chains 0, 2 and 4, marked 1, 3 and 5.
  ASSERT_EQ(ChangeNumChains(2, 1), NO_ERROR);
  EXPECT_THAT(Marks(), ElementsAre(1, 3, 5));
  EXPECT_THAT(TreeNumbers(), ElementsAre(1, 5, 9));  // as in runs of four chains
  ASSERT_EQ(ChangeNumChains(1, 3), NO_ERROR);
  // Each run's kept chain is now followed by two new ones, so the old marks stand at 0, 3 and 6.
  EXPECT_THAT(Marks(), ElementsAre(1, 0, 0, 3, 0, 0, 5, 0, 0));
  EXPECT_THAT(MoveMarks(), ElementsAre(1, 0, 0, 3, 0, 0, 5, 0, 0));
  // Growth names the kept trees again, which closes the gaps.
  EXPECT_THAT(TreeNumbers(), ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 9));
}

// The analysis is set up with the new numbers when a command needs it.
TEST_F(ChainCountsTest, WaitForASetUpThatIsDue) {
  // Excluding a character makes a set up due, so the counts are only stored; showparams then sets
  // up one run of five chains.
  ASSERT_EQ(Execute("exclude 1;\nmcmcp nruns=1 nchains=5;\nshowparams;"), NO_ERROR);
  EXPECT_EQ(chainStates.numGlobalChains, 5);
}

}  // namespace
}  // namespace kestrel

/*
 * Checks the text of showmoves against proposals whose records are changed directly in moves.
 * SetUp reads a matrix for two runs of two chains, Move finds a proposal by its full name, and the
 * tests alter its values before they run the command. Together they cover the layout of a block,
 * the labels of chains and runs, and the split into used and unused proposals.
 */
#include "kestrel/model_commands/proposal_display.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;
using testing::Not;

// Two runs of two chains.
class ShowMovesTest : public KestrelTest {
 protected:
  void SetUp() override {
    chainParams.numRuns = chainParams.numChains = 2;
    // Once this block has run, moves is filled, which lets a test change a proposal before the
    // first showmoves.
    ASSERT_EQ(Execute(DataBlock({"a ACGT", "b ACGT", "c ACGT", "d ACGT"})), NO_ERROR) << printed;
  }
  static McmcMove& Move(const std::string& name) {
    for (const std::unique_ptr<McmcMove>& move : moves) {
      if (move->name == name) return *move;
    }
    // A missing name ends the test with a failure, so callers can use the reference without a
    // check.
    throw std::out_of_range(name);
  }
};

TEST_F(ShowMovesTest, DescribesProposals) {
  ASSERT_EQ(Execute("showmoves;"), NO_ERROR) << printed;
  EXPECT_THAT(printed,
              HasSubstr(
                  R"(   Moves that will be used by MCMC sampler (rel. proposal prob. > 0.0):

      1 -- Move        = Dirichlet(Pi)
           Type        = Dirichlet proposal
           Parameter   = Pi [param. 1] (Stationary state frequencies)
           Tuningparam = alpha (Dirichlet parameter)
                 alpha = 100.000
           Targetrate  = 0.250
           Rel. prob.  = 0.5

)"));
  // This proposal changes two parameters and has two tuning values, so it shows the plural label
  // and the continuation rows. It has no target rate, and that row must be absent. Its number is
  // left out, as it depends on the proposals before it.
  EXPECT_THAT(printed, HasSubstr(
                           R"( -- Move        = ExtSPR(Tau,V)
           Type        = Extending SPR
           Parameters  = Tau [param. 3] (Topology)
                         V [param. 4] (Branch lengths)
           Tuningparam = p_ext (Extension probability)
                         lambda (Multiplier tuning parameter)
                 p_ext = 0.500
                lambda = 0.098
           Rel. prob.  = 5.0

)"));
}

struct ChainsCase {
  std::string name;
  // Run 1 comes first: run 1 chain 1, run 1 chain 2, then the two chains of run 2.
  std::vector<KesFlt> values;  // of the four chains
  std::string shown;
};
class ShowValuesTest : public ShowMovesTest, public testing::WithParamInterface<ChainsCase> {};

TEST_P(ShowValuesTest, TellsChainsApartWhereTheyDiffer) {
  McmcMove& move = Move("Multiplier(V)");
  for (int i = 0; i < 4; ++i) move.chains[i].tuningParam[0] = GetParam().values[i];
  ASSERT_EQ(Execute("showmoves;"), NO_ERROR) << printed;
  // Ending the match at the next row makes sure that no further chain follows the expected ones.
  EXPECT_THAT(printed,
              HasSubstr("                lambda = " + GetParam().shown + "           Target"));
}
// With 1, 2, 1, 2 the runs agree and the chain number is enough; with 1, 1, 2, 2 the run number
// is. With 1, 1, 1, 2 run 1 keeps a single line while run 2 has to be split into its chains.
INSTANTIATE_TEST_SUITE_P(
    Chains, ShowValuesTest,
    testing::Values(ChainsCase{"Chains",
                               {1, 2, 1, 2},
                               "1.000  [chain 1]\n                         2.000  [chain 2]\n"},
                    ChainsCase{"Runs",
                               {1, 1, 2, 2},
                               "1.000  [run 1]\n                         2.000  [run 2]\n"},
                    ChainsCase{"OneChain",
                               {1, 1, 1, 2},
                               "1.000  [run 1]\n                         1.000  [run 2, chain 1]\n"
                               "                         2.000  [run 2, chain 2]\n"}),
    [](const auto& test) { return test.param.name; });

TEST_F(ShowMovesTest, ListsUnusedProposalsOnRequest) {
  // Every chain has to be set to 0, since one chain above it would keep the proposal in the first
  // list.
  for (ChainMove& chain : Move("NNI(Tau,V)").chains) chain.relProposalProb = 0.0;
  ASSERT_EQ(Execute("showmoves;"), NO_ERROR) << printed;
  EXPECT_THAT(printed, Not(HasSubstr("NNI(Tau,V)")));
  ASSERT_EQ(Execute("showmoves allavailable=yes; showmoves;"), NO_ERROR) << printed;
  // Cutting at the last heading makes sure that the name is found among the unused proposals.
  const std::size_t others =
      printed.rfind("   Other available moves (rel. proposal prob. = 0.0):\n");
  ASSERT_NE(others, std::string::npos);
  EXPECT_THAT(printed.substr(others), HasSubstr("NNI(Tau,V)"));
  EXPECT_EQ(Execute("showmoves allavailable=perhaps;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("   Invalid argument for allavailable\n"));

  // With no proposal left in use, the first list has to be replaced by a message.
  for (const std::unique_ptr<McmcMove>& move : moves) {
    for (ChainMove& chain : move->chains) chain.relProposalProb = 0.0;
  }
  ASSERT_EQ(Execute("showmoves;"), NO_ERROR) << printed;
  // Six spaces are right: three stand in the message and three are put before each printed
  // message.
  EXPECT_THAT(printed,
              HasSubstr("      No moves currently used for this analysis. All parameters\n"));
}

}  // namespace
}  // namespace kestrel

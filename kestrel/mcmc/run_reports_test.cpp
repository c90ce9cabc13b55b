/*
 * Checks the text of the final reports against a run record filled in by hand, without running any
 * chains. Reports applies the settings, plants known counts and likelihoods, and returns what
 * PrintReports wrote to standard output. The tests differ mainly in the numbers of runs and
 * chains, which decide how a chain is named.
 */
#include "kestrel/mcmc/run_reports.hpp"

#include <gmock/gmock.h>

#include "kestrel/mcmc/topology_diagnostics.hpp"
#include "kestrel/moves/move_choice.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

class RunReportsTest : public KestrelTest {
 protected:
  RunReportsTest() {
    EXPECT_EQ(Execute(DataBlock({"ape ACGT", "bat ACGT", "cat ACGT", "dog ACGT"})), NO_ERROR);
  }

  // The reports on the proposal NNI alone.
  std::string Reports(const std::string& settings) {
    // Comes first, because the numbers of runs and chains set here give the sizes of the lists
    // filled below.
    EXPECT_EQ(Execute("mcmcp " + settings + ";"), NO_ERROR);
    SetUsedMoves();
    std::erase_if(usedMoves, [](McmcMove* move) { return move->name != "NNI(Tau,V)"; });
    // Only chain 0 gets counts: 1 of 8 tries is 12.5 %, and 0.26 is shown as 26 %. The other
    // chains are expected to show NA.
    ChainMove& chain = usedMoves[0]->chains[0];
    chain.nTotTried = 8;
    chain.nTotAccepted = 1;
    chain.lastAcceptanceRate = 0.26;
    // Chain i gets -i - 1, so a printed value tells which chain it was read from. With two chains
    // per run, the second run starts at chain 2 and must show -3.00.
    for (int i = 0; i < chainStates.numGlobalChains; ++i) run_.maxLnL0.push_back(-i - 1);
    run_.swapInfo.assign(chainParams.numRuns, IntegerMatrix(chainParams.numChains));
    // Capturing starts after mcmcp, which keeps the messages about the settings out of the result.
    testing::internal::CaptureStdout();
    PrintReports(run_, *MakeSampledSplits(), nullptr);
    return testing::internal::GetCapturedStdout();
  }

  // A member, so that a test can set its start time before calling Reports.
  ActiveRun run_;
};

TEST_F(RunReportsTest, OneChainNeedsNoName) {
  EXPECT_THAT(Reports("nruns=1 nchains=1"),
              HasSubstr("   Log likelihood of best state was -1.00\n"
                        "   Acceptance rates for the moves:\n"
                        "      With prob.   (last 100)   chain accepted proposals by move\n"
                        "         12.5 %     ( 26 %)     NNI(Tau,V)\n"));
}

// Chain 2, the cold chain of the second run, has no tries and so shows NA. Without allchains the
// word "heated" must not appear at all.
TEST_F(RunReportsTest, SeveralChainsAreTold) {
  EXPECT_THAT(
      Reports("nruns=2 nchains=2"),
      AllOf(HasSubstr("   Likelihood of best state for \"cold\" chain of run 1 was -1.00\n"
                      "   Likelihood of best state for \"cold\" chain of run 2 was -3.00\n"),
            HasSubstr("\n   Acceptance rates for the moves in the \"cold\" chain of run 2:\n"
                      "      With prob.   (last 100)   chain accepted proposals by move\n"
                      "          NA           NA       NNI(Tau,V)\n"),
            Not(HasSubstr("heated"))));
}

TEST_F(RunReportsTest, HeatedChainsFollowOnDemand) {
  EXPECT_THAT(Reports("nruns=1 nchains=2 allchains=yes"),
              HasSubstr("\n   Acceptance rates for the moves in chain 2 (heated):\n\n"));
}

struct DurationCase {
  std::string name;
  int seconds;
  std::string text;
};
class DurationTest : public RunReportsTest, public testing::WithParamInterface<DurationCase> {};

TEST_P(DurationTest, IsToldInLargeUnits) {
  run_.startTime = std::time(nullptr) - GetParam().seconds;
  EXPECT_THAT(Reports("nruns=1"), HasSubstr("   Analysis completed in " + GetParam().text + "\n"));
}
// 3590 is 59 * 60 + 50 and stays just under an hour. 100000 shows that hours run on past 24 and
// are not turned into days.
INSTANTIATE_TEST_SUITE_P(Times, DurationTest,
                         testing::Values(DurationCase{"Minutes", 3'590, "59 mins 50 seconds"},
                                         DurationCase{"Hours", 100'000,
                                                      "27 hours 46 mins 40 seconds"}),
                         [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel

/*
 * Compares printed progress lines with the expected text for four chains in one process. The
 * fixture sets up the analysis by a command and gives the chains known likelihoods; Line then runs
 * a new step and returns what it printed. Tests change chainStates, chainParams or run_ before
 * they call Line.
 */
#include "kestrel/mcmc/progress_output.hpp"

#include <gmock/gmock.h>

#include "kestrel/mcmc/chain_distribution.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

// Two runs of two chains, with the likelihoods -1, -2, -3 and -4.
class ProgressTest : public KestrelTest {
 protected:
  ProgressTest() {
    EXPECT_EQ(Execute(DataBlock({"ape ACGT", "bat ACGT", "cat ACGT", "dog ACGT"}) +
                      "mcmcp nruns=2 nchains=2 data=no;"),
              NO_ERROR);
    SetChainIds();
    for (int i = 0; i < 4; ++i) run_.chains.emplace_back(i).curLnL = -i - 1;
    run_.startTime = std::time(nullptr);
  }

  std::string Line(int generation) {
    // Made anew for each line, since the step copies run_.generation as its starting point when it
    // is constructed.
    ProgressStep step(run_);
    testing::internal::CaptureStdout();
    EXPECT_EQ(step.Run(generation), NO_ERROR);
    return testing::internal::GetCapturedStdout();
  }

  ActiveRun run_;
};

TEST_F(ProgressTest, ShowsChainsWhereSwapsHaveBroughtThem) {
  EXPECT_EQ(Line(0), "      0 -- [-1.000] (-2.000) * [-3.000] (-4.000) (...0 remote chains...) \n");
  // Slot 0 now holds the heated chain 1 and slot 1 the cold chain 0. The likelihoods keep their
  // slots and just the brackets change places.
  chainStates.chainId = {1, 0, 2, 3};
  EXPECT_EQ(Line(0), "      0 -- (-1.000) [-2.000] * [-3.000] (-4.000) (...0 remote chains...) \n");
}

struct ShownChainsCase {
  std::string name, settings, chains;
};
class ShownChainsTest : public ProgressTest, public testing::WithParamInterface<ShownChainsCase> {};

TEST_P(ShownChainsTest, FollowTheSettings) {
  // An ASSERT, because the line below means nothing if the settings were refused.
  ASSERT_EQ(Execute("mcmcp " + GetParam().settings + ";"), NO_ERROR);
  EXPECT_EQ(Line(0), "      0 -- " + GetParam().chains + "(...0 remote chains...) \n");
}
INSTANTIATE_TEST_SUITE_P(
    Settings, ShownChainsTest,
    testing::Values(ShownChainsCase{"OnlyColdOnes", "printall=no", "[-1.000] .. * [-3.000] .. "},
                    // The cold chain in the middle may be among the hidden ones.
                    ShownChainsCase{"AtMostTwo", "printmax=2",
                                    "[-1.000] (-2.000) * [...2 more local chains...] "},
                    ShownChainsCase{"AtMostOneColdOne", "printall=no printmax=1",
                                    "[-1.000] .. [...3 more local chains...] "}),
    [](const auto& test) { return test.param.name; });

TEST_F(ProgressTest, EstimatesTheTimeLeft) {
  chainParams.numGen = 3'000;
  run_.startTime -= 3'723;  // 1:02:03
  EXPECT_THAT(Line(1'500), testing::EndsWith(" -- 1:02:03\n"));
  // Now 1000 generations took the 3723 s and 1000 are left, so the estimate stays the same.
  run_.generation = 1'000;  // of an earlier run
  EXPECT_THAT(Line(2'000), testing::EndsWith(" -- 1:02:03\n"));
}

}  // namespace
}  // namespace kestrel

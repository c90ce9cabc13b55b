/*
 * Runs whole stepping-stone analyses on four short sequences and reads back the .ss file they
 * write. The fixture sets up the data and model, and its helpers turn the file into rows whose
 * per-run columns add up to a marginal likelihood. That sum is held against an exact integral over
 * the unrooted trees, the printed table and what sumss prints. The other tests go on from a
 * checkpoint with equal or changed settings, or ask for steps that can't hold a sample.
 */
#include "kestrel/mcmc/stepping_stone.hpp"

#include <sstream>

#include <gmock/gmock.h>

#include "common/format.hpp"
#include "kestrel/moves/testing/move_bench.hpp"
#include "kestrel/moves/testing/tree_integrals.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

// Only the first and the last site vary, and they contradict each other: one groups t0 with t1,
// the other t0 with t3. No single tree therefore fits both without extra changes.
const std::vector<std::string> kSequences = {"AACGTA", "AACGTC", "CACGTC", "CACGTA"};

class SteppingStoneTest : public KestrelTest {
 protected:
  SteppingStoneTest() {
    std::vector<std::string> rows;
    for (const std::string& sequence : kSequences) {
      rows.push_back("t" + std::to_string(rows.size()) + " " + sequence);
    }
    // One substitution type and equal frequencies make this the Jukes-Cantor model, which the
    // exact integral in ExpectExact assumes. The two must change together.
    Run(DataBlock(rows) + "lset nst=1;\nprset statefreqpr=fixed(equal);\n" +
        "mcmcp nruns=2 nchains=2 printfreq=100000 filename=stones;");
  }

  // Lines of the .ss file below its header, in columns.
  std::vector<std::vector<KesFlt>> Steps() const {
    std::vector<std::vector<KesFlt>> steps;
    std::istringstream lines(Read("stones.ss"));
    for (std::string line; std::getline(lines, line);) {
      if (line.starts_with("[") || line.starts_with("Step")) continue;
      std::istringstream words(line);
      std::vector<KesFlt>& step = steps.emplace_back();
      for (KesFlt number = 0.0; words >> number;) step.push_back(number);
    }
    return steps;
  }

  // Runs count from 1. Column 0 is the step and column 1 its power, so run 1 stands in column 2.
  // Each step adds its share of the ln likelihood.
  KesFlt MarginalLikelihood(int run) const {
    KesFlt sum = 0.0;
    for (const std::vector<KesFlt>& step : Steps()) sum += step[1 + run];
    return sum;
  }

  static void ExpectExact(KesFlt lnL) {
    if (MoveBench::kOnlyBooks) return;
    const TreeMoments exact = IntegrateUnrootedTrees(
        [](const BinaryTree& tree) { return LnJukesCantor(tree, kSequences); });
    EXPECT_NEAR(lnL, exact.lnMarginalLikelihood, 0.05);
  }

  // Divides evenly by 21, for 20 steps and a burn-in as long as one step: 42,000 generations give
  // 2,000 for each. The short variant is too short for the exact comparison, which ExpectExact
  // then leaves out.
  static constexpr int kGenerations = MoveBench::kOnlyBooks ? 2'100 : 42'000;
};

// Powers expected in the first and last rows. With 20 steps and alpha 0.5 the highest is
// (19/20)^(1/0.5) = 0.9025 and the lowest 0; fromprior=yes turns the order round.
struct DirectionCase {
  std::string name, settings;
  KesFlt firstPower, lastPower;
};
class DirectionTest : public SteppingStoneTest,
                      public testing::WithParamInterface<DirectionCase> {};

// When every generation is a sample, the files of samples say the same.
TEST_P(DirectionTest, FindsTheMarginalLikelihood) {
  Run("ss samplefreq=1 nsteps=20 alpha=0.5 diagnfreq=1000000 ngen=" + std::to_string(kGenerations) +
      " " + GetParam().settings + ";");
  const std::vector<std::vector<KesFlt>> steps = Steps();
  ASSERT_EQ(steps.size(), 20);
  EXPECT_NEAR(steps.front()[1], GetParam().firstPower, 1e-4);
  EXPECT_NEAR(steps.back()[1], GetParam().lastPower, 1e-4);
  for (const int run : {1, 2}) {
    ExpectExact(MarginalLikelihood(run));
    const std::string lnL = common::Format("%9.2f", MarginalLikelihood(run));
    EXPECT_THAT(printed, HasSubstr(common::Format("       %3d    %s   \n", run, lnL.c_str())));
  }
  const std::string sum =
      common::Format("   Sum:   %10.3f %10.3f\n", MarginalLikelihood(1), MarginalLikelihood(2));
  Run("sumss askmore=no;");
  EXPECT_THAT(printed, HasSubstr(sum));
}
INSTANTIATE_TEST_SUITE_P(
    Directions, DirectionTest,
    testing::Values(DirectionCase{"FromPosterior", "", 0.95 * 0.95, 0.0},
                    DirectionCase{"FromPrior", "fromprior=yes", 0.0, 0.95 * 0.95},
                    DirectionCase{"WithoutBurnin", "burninss=0 relburnin=no burnin=0", 0.95 * 0.95,
                                  0.0}),
    [](const auto& test) { return test.param.name; });

TEST_F(SteppingStoneTest, GoesOnWithTheSameStepsOnly) {
  Run("ss ngen=1200 samplefreq=10 nsteps=5 checkfreq=500;");
  // Kept to show that a refused continuation leaves the .ss file as it was.
  const std::string steps = Read("stones.ss");
  using Cases = std::vector<std::pair<std::string, std::string>>;
  // With 5 steps, 1200 generations make six parts of 200, the first being burn-in; 2400 make parts
  // of 400. Settings outlast a refused command, so each case puts back what the one before it
  // changed, such as ngen=1200 in the second.
  for (
      const auto& [command, difference] : Cases{
          {"ss ngen=2400;",
           "number of generations before the first step (ngen, burninss) was 200, now it is 400\n"},
          {"ss ngen=1200 alpha=0.3;", "ss alpha was 0.4, now it is 0.3\n"},
          {"ss alpha=0.4 fromprior=yes;", "ss fromprior was No, now it is Yes\n"},
          {"mcmc ngen=2000;", "the command was ss, now it is mcmc\n"}}) {
    chainParams.append = YES;
    EXPECT_EQ(Execute(command), ERROR);
    EXPECT_THAT(printed, HasSubstr("earlier run has written:\n      " + difference));
  }
  EXPECT_EQ(Read("stones.ss"), steps);
  // Undoes the last changes to ngen and fromprior; alpha is 0.4 again since the third case. The
  // finished run then gains no further steps.
  Run("ss ngen=1200 fromprior=no;");
  EXPECT_EQ(Steps().size(), 5);
}

// Those of earlier versions have no notes: the finished steps must do.
TEST_F(SteppingStoneTest, GoesOnFromACheckpointWithoutNotes) {
  Run("ss ngen=1200 samplefreq=10 nsteps=5 checkfreq=500;");
  std::string checkpoint = Read("stones.ckp");
  const std::size_t notes = checkpoint.find("[note ");
  // Cuts from the first note up to the line break before the next "begin", so that the block after
  // the notes still starts on its own line.
  checkpoint.erase(notes, checkpoint.find("\nbegin", notes) - notes);
  Write("stones.ckp", checkpoint);
  // Without notes the settings are judged by the finished steps: 2400 generations would make steps
  // of 400 instead of 200.
  for (const auto& [command, difference] : std::vector<std::pair<std::string, std::string>>{
           {"ss append=yes ngen=2400;", "the 5 finished steps had another length"},
           {"ss ngen=1200 alpha=0.3;", "alpha was 0.4, now it is 0.3\n"}}) {
    EXPECT_EQ(Execute(command), ERROR);
    EXPECT_THAT(printed, HasSubstr("earlier run has written:\n      " + difference));
  }
  Run("ss alpha=0.4;");
  EXPECT_EQ(Steps().size(), 5);
}

TEST_F(SteppingStoneTest, RefusesStepsWithoutSamples) {
  // In the third case 1000 generations over 21 parts leave 47 for each, less than one sample
  // interval of 100, so the steps shrink to 0 generations. The last case repeats that command with
  // the settings still in force to see the other line of the message.
  for (const auto& [command, message] : std::vector<std::pair<std::string, std::string>>{
           {"ssp nsteps=0;", "   There must be at least one step\n"},
           {"ssp alpha=0;", "   Alpha must be greater than 0\n"},
           {"ss ngen=1000 samplefreq=100 nsteps=20;",
            "   20 steps will be used with 0 generations (0 samples) within each step.  \n"},
           {"ss;",
            "   There is less then one sample in each step of stepping-stone sampling.  \n"}}) {
    EXPECT_EQ(Execute(command), ERROR);
    EXPECT_THAT(printed, HasSubstr(message));
  }
  // A refused plan must not leave its own number of generations behind in place of the one the
  // user gave.
  EXPECT_EQ(chainParams.numGen, 1000);
}

}  // namespace
}  // namespace kestrel

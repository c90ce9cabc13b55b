/*
 * Checks the arithmetic of a step with values worked out by hand, then runs sumss on a small
 * parameter file: its table, its refusals and its menu fed from a scripted input.
 */
#include "kestrel/summary/stepping_stone_report.hpp"

#include <cmath>
#include <limits>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "common/format.hpp"
#include "common/testing/program_test.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using common::Format;
using testing::HasSubstr;

// Power 0 makes every term 1, so the log of the mean is 0. The first two values have weights 1 and
// 3, with mean 2. In the last case -200 outweighs the others and forces the reference to move,
// leaving a quarter of its own term.
TEST(StepContributionTest, IsTheLogOfTheMeanPower) {
  const std::vector<KesFlt> lnL = {-1000.0, -1000.0 + std::log(3.0), -5000.0, -200.0};
  EXPECT_EQ(StepContribution(lnL, 0.0), 0.0);
  EXPECT_NEAR(StepContribution(std::span(lnL).first(2), 1.0), -1000.0 + std::log(2.0), 1e-9);
  EXPECT_NEAR(StepContribution(lnL, 1.0), -200.0 - std::log(4.0), 1e-9);
}

// Writes 43 rows: generation 0, two more of initial burn-in, then four steps of ten.
class SteppingStoneReportTest : public KestrelTest {
 protected:
  void SetUp() override {
    chainParams.numStepsSS = 4;
    chainParams.burninSS = 2;
    chainParams.alphaSS = 1.0;  // steps of equal power
    sumpParams.fileName = "x";
    std::string text = "Gen\tLnL\n";
    for (int i = 0; i < 3 + 4 * 10; ++i) {
      // The first quarter of a step is its burn-in; then the step's number, negative.
      const int step = i < 3 ? 0 : (i - 3) / 10 + 1;
      const bool isBurnin = i >= 3 && (i - 3) % 10 < 2;
      text += Format("%d\t%d\n", i, isBurnin ? -900 : -step * 100);
    }
    Write("x.p", text);
  }
};

// With equal powers of 1/4, step 1 gives -100 / 4 = -25 and the four steps give -250. Burn-in rows
// that slipped in would shift these values by enlarging the number divided by.
TEST_F(SteppingStoneReportTest, AddsTheStepsUp) {
  ASSERT_EQ(Execute("sumss nruns=1 askmore=no steptoplot=4;"), NO_ERROR) << printed;
  EXPECT_THAT(printed, HasSubstr("based on 4 steps with 10 samples within each step. \n"));
  EXPECT_THAT(printed, HasSubstr("     1       -25.000\n     2       -50.000\n"));
  EXPECT_THAT(printed, HasSubstr("   Sum:     -250.000\n"));
  EXPECT_EQ(Execute("sumss steptoplot=5;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("step to print 5 is out of range of step indices[0,...,4]"));
}

// Of 42 rows behind generation 0, a burn-in of 3 leaves 39. The smallest int divides 42 by more
// than two thousand million, so nothing is taken off and 42 remains.
TEST_F(SteppingStoneReportTest, RefusesStepsThatDontFit) {
  chainParams.burninSS = 3;
  EXPECT_EQ(Execute("sumss nruns=1 askmore=no;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("evenly devided among steps (39 samples among 4 steps)"));
  chainParams.burninSS = std::numeric_limits<int>::min();
  EXPECT_EQ(Execute("sumss;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("evenly devided among steps (42 samples among 4 steps)"));
  chainParams.burninSS = 2;
  EXPECT_EQ(Execute("sumss relburnin=no burnin=10;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("Burnin in each step(10) is longer then the step itself(10)"));
}

// The answers in order: x is asked again; 1 and 0 renew the table without burn-in; 2 opens the
// step plots, where 1 picks a step, 9 is out of range and leads to 0.5, and -1 leaves; 3 opens the
// joined plots, where 0 sets the burn-in and 99 leads to smoothing 2. Then the input ends.
TEST_F(SteppingStoneReportTest, TheMenuEndsWithTheInput) {
  Write(
      "run.nex",
      "#NEXUS\nbegin kestrel;\nssp burninss=2 nsteps=4 alpha=1;\nsumss filename=x nruns=1;\nend;");
  Write("data.nex", "#NEXUS\n" + DataBlock({"a AC", "b AC", "c AC", "d AG"}));
  const common::Outcome run =
      Run({"ks", "data.nex", "run.nex"}, "x\n1\n0\n2\n1\n9\n0.5\n-1\n3\n0\n99\n2\n");
  EXPECT_EQ(run.status, 0) << run.output;
  EXPECT_THAT(run.output, HasSubstr("excluding burn-in 0 samples"));
  EXPECT_THAT(run.output, HasSubstr("'Discardfrac=0.50', first 5 samples"));
  EXPECT_THAT(run.output, HasSubstr("'smoothing' is set to:2\n"));
}

}  // namespace
}  // namespace kestrel

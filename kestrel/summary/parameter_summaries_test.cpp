/*
 * Runs the commands sump, sumss and plot on small sample files and checks the messages, tables and
 * files that come out. WriteRun picks its rows so that the expected numbers can be worked out by
 * hand. After a command, `printed` has to hold the output of that command alone, or the check that
 * kappa is no longer plotted would find the plot before it. The second fixture runs one command
 * for each option value and looks for the message that accepts or refuses it.
 */
#include <string>

#include <gmock/gmock.h>

#include "common/format.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using common::Format;
using testing::HasSubstr;
using testing::Not;

class ParameterSummariesTest : public KestrelTest {
 protected:
  // A burnin of 0.1 drops one of the ten rows; the precision of 6 gives the six decimals expected
  // in the files.
  void SetUp() override {
    sumpParams.fileName = sumpParams.outputName = "x";
    chainParams.burninFrac = 0.1;
    settings.precision = 6;
  }

  // Ten rows; the first is left out. Kappa rises from `kappa`, the model changes in the last row.
  void WriteRun(const std::string& name, int kappa) {
    std::string text = "[ID: 0123456789]\nGen\tLnL\tkappa\tpinvar\taamodel\n";
    // In the nine rows that are kept LnL is -20, kappa takes nine consecutive values, and model 3
    // has eight rows against one for model 5.
    for (int i = 0; i < 10; ++i) {
      text +=
          Format("%d\t%d\t%d\t0.5\t%d\n", 100 * i, i == 0 ? -999 : -20, kappa + i, i == 9 ? 5 : 3);
    }
    Write(name, text);
  }
};

TEST_F(ParameterSummariesTest, SummarizesOneRun) {
  WriteRun("x.p", 0);
  ASSERT_EQ(Execute("sump nruns=1;"), NO_ERROR) << printed;
  EXPECT_THAT(printed, HasSubstr("Summarizing parameters in file x.p\n"));
  EXPECT_THAT(printed, HasSubstr("       -20.00           -20.00\n"));
  // Model 3 holds eight of the nine rows: 8 / 9 = 0.889.
  EXPECT_THAT(printed, HasSubstr("   aamodel[Mtrev]            0.889\n"));
  EXPECT_EQ(Read("x.lstat"),
            "arithmetic_mean\tharmonic_mean\tvalues_discarded\n"
            "-2.000000e+01\t-2.000000e+01\tno\n");
  // Kappa runs from 1 to 9: the mean is 45 / 9 = 5, the squared distances from it add up to 60,
  // and the variance is 60 / 8 = 7.5.
  EXPECT_THAT(Read("x.pstat"),
              testing::StartsWith("Parameter\tMean\tVariance\tLower\tUpper\tMedian\tESS\n"
                                  "kappa\t5.000000e+00\t7.500000e+00\t1.000000e+00\t9.000000e+00\t"
                                  "5.000000e+00\t"));
  // The last parameter, pinvar, stays at 0.5, so it has no sample size.
  EXPECT_THAT(Read("x.pstat"), testing::EndsWith("5.000000e-01\tNA\n"));
}

TEST_F(ParameterSummariesTest, ComparesSeveralRuns) {
  WriteRun("x.run1.p", 0);
  WriteRun("x.run2.p", 0);
  ASSERT_EQ(Execute("sump nruns=2 allruns=yes hpd=no;"), NO_ERROR) << printed;
  EXPECT_THAT(printed, HasSubstr("95% Cred. Interval"));
  EXPECT_THAT(printed, HasSubstr("for run sampled in file \"x.run2.p\""));
  EXPECT_THAT(printed, HasSubstr("    0.943\n"));  // sqrt(8/9) for runs with the same samples
  // For the constant pinvar both sample sizes and the PSRF are missing.
  EXPECT_THAT(printed, HasSubstr("        NA        NA     NA   \n"));
  // Model 5 has one row of nine in both runs, hence a share of 1 / 9 and no deviation.
  EXPECT_THAT(Read("x.mstat"), HasSubstr("aamodel[Wag]\t1.111111e-01\t0.000000e+00\t"));
  EXPECT_THAT(Read("x.lstat"), HasSubstr("all\t-2.000000e+01\t"));
}

TEST_F(ParameterSummariesTest, HintsAtAMissingRun) {
  WriteRun("x.run1.p", 0);
  EXPECT_EQ(Execute("sump nruns=2;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("Make sure that 'Nruns' is set correctly\n"));
  // So many names alone would fill the memory.
  EXPECT_EQ(Execute("sump nruns=2000000000;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("Could not open file"));
}

TEST_F(ParameterSummariesTest, PlotsTheColumnsThatMatch) {
  ASSERT_EQ(Execute("#NEXUS\n" + DataBlock({"a AC", "b AC", "c AC", "d AG"})), NO_ERROR);
  WriteRun("x.p", 0);
  ASSERT_EQ(Execute("plot filename=x.p parameter=KAPPA;"), NO_ERROR) << printed;
  // The 10 is the sum of one burnin row and nine kept rows.
  EXPECT_THAT(printed, HasSubstr("Of the 10 lines, 9 of them will be summarized"));
  EXPECT_THAT(printed, HasSubstr("Rough trace plot of parameter kappa:"));
  // The file name is kept from the plot command before. The abbreviation "cons" must be completed,
  // and "p" is the start of pinvar but not of kappa.
  ASSERT_EQ(Execute("plot match=cons parameter=p;"), NO_ERROR);
  EXPECT_THAT(printed, HasSubstr("parameter pinvar:"));
  EXPECT_THAT(printed, Not(HasSubstr("parameter kappa:")));
  // No header is exactly "p". That is worth a message but isn't an error.
  ASSERT_EQ(Execute("plot match=perfect parameter=p;"), NO_ERROR);
  EXPECT_THAT(printed, HasSubstr("Did not find any parameters matching \"p\" to plot\n"));
}

// The name becomes part of the test's name, so it must be unique and consist of letters and
// digits.
struct OptionCase {
  std::string name, command;
  Status status;
  std::string message;
};
class SummaryOptionsTest : public KestrelTest, public testing::WithParamInterface<OptionCase> {};

TEST_P(SummaryOptionsTest, ChecksItsValue) {
  // The file is missing, so the command itself always fails: the message says what was accepted.
  EXPECT_EQ(Execute(GetParam().command), GetParam().status);
  EXPECT_THAT(printed, HasSubstr(GetParam().message));
}
// The limits are tested from both sides where it matters: 0.5 is still taken as burnin fraction
// and 0.501 is not, and a file name of 100 characters is one too long.
INSTANTIATE_TEST_SUITE_P(
    Options, SummaryOptionsTest,
    testing::Values(
        OptionCase{"BurninfracAtLimit", "sump burninfrac=0.5;", ERROR, "burnin fraction to 0.50"},
        OptionCase{"BurninfracHigh", "sump burninfrac=0.501;", ERROR, "too high (> 0.50)"},
        OptionCase{"BurninfracLow", "sumss burninfrac=0.0099;", ERROR, "too low (< 0.01)"},
        OptionCase{"NoRuns", "sump nruns=0;", ERROR, "Nruns must be at least 1"},
        OptionCase{"MinprobHigh", "sump minprob=0.6;", ERROR, "Minprob too high"},
        OptionCase{"Percent", "sump hpd=yes;", ERROR, "Reporting 95 % region of"},
        OptionCase{"DiscardAll", "sumss discardfrac=1;", ERROR, "discard fraction to 1.00"},
        OptionCase{"NegativeStep", "sumss steptoplot=x;", ERROR, "Expecting"},
        OptionCase{"LongName", "sump filename=" + std::string(100, 'x') + ";", ERROR,
                   "Maximum allowed length of file name is 99 characters"},
        OptionCase{"PlotWithoutData", "plot filename=x;", ERROR, "matrix must be defined"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel

/*
 * Checks how the output files of an analysis are named, opened, replaced, continued and closed.
 * The fixtures write small files with the base name "b" and then call PreparePrintFiles for a new
 * analysis or ReusePreviousResults for a continued one; both work on a RunFiles. Results are
 * judged by the text left on disk and by the messages caught from standard output. Much of the
 * behaviour is chosen through global settings such as chainParams, which a test changes before the
 * call it examines.
 */
#include "kestrel/samples/output_files.hpp"

#include <gmock/gmock.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Indices count from 0 and names from 1. A number appears only where the count behind the index
// exceeds 1: tree 1 of 2 in run 0 of 1 gives "b.tree2.t". For trees, the pair for the tree comes
// before the pair for the run.
TEST(FileNames, ShowRunsAndTreesWhereThereAreSeveral) {
  EXPECT_EQ(ParameterFileName("b", 0, 1), "b.p");
  EXPECT_EQ(ParameterFileName("b", 1, 2), "b.run2.p");
  EXPECT_EQ(TreeFileName("b", 0, 1, 0, 1), "b.t");
  EXPECT_EQ(TreeFileName("b", 0, 1, 1, 2), "b.run2.t");
  EXPECT_EQ(TreeFileName("b", 1, 2, 0, 1), "b.tree2.t");
  EXPECT_EQ(TreeFileName("b", 1, 2, 1, 2), "b.tree2.run2.t");
}

class OutputFilesTest : public KestrelTest {
 protected:
  void SetUp() override {
    ASSERT_EQ(Execute(DataBlock({"ape ACGACA", "bat ACTAGA", "cat AAGACA", "dog ACGTCA"})),
              NO_ERROR);
    chainParams.chainFileName = "b";
  }

  // Runs the function with standard output diverted and leaves its text in printed, which replaces
  // that of the call before. Expectations on printed must therefore follow directly.
  template <class Function>
  Status Captured(Function function) {
    testing::internal::CaptureStdout();
    const Status status = function();
    // This also ends the capture. A second one can't begin while the first is active.
    printed = testing::internal::GetCapturedStdout();
    return status;
  }

  RunFiles files_;
  EarlierResults results_;
};

// The number of runs stays as the fixture leaves it, above one, so names of single files carry a
// run number while the summaries get the bare name.
TEST_F(OutputFilesTest, SummariesFollowTheNameOfTheRun) {
  SetFileNames();
  EXPECT_EQ(sumpParams.outputName, "b");
  EXPECT_EQ(sumtParams.sumtFileName, "b");
  EXPECT_EQ(comptreeParams.filename1, "b.run1.t");
  EXPECT_EQ(comptreeParams.filename2, "b.run2.t");
  EXPECT_EQ(comptreeParams.outputName, "b");
  EXPECT_EQ(plotParams.fileName, "b.run1.p");
}

TEST_F(OutputFilesTest, ANewRunPutsTheOldCheckpointAside) {
  // The contents tell the files apart afterwards: "new" has to end up in "b.ckp~" in place of
  // "old", and the half-written file has to go.
  Write("b.ckp", "new");
  Write("b.ckp~", "old");
  Write("b.ckp.new123", "half");
  EXPECT_EQ(PreparePrintFiles(files_), NO_ERROR);
  // Here the run is the first index, unlike in TreeFileName, so this goes to "b.run2.t". Closing
  // adds the "end;" line.
  EXPECT_EQ(files_.fpTree[1][0].Write("tree\n"), NO_ERROR);
  EXPECT_EQ(CloseKSPrintFiles(files_), NO_ERROR);
  EXPECT_EQ(Read("b.run2.t"), "tree\nend;\n");
  EXPECT_FALSE(Exists("b.ckp"));
  EXPECT_EQ(Read("b.ckp~"), "new");
  EXPECT_FALSE(Exists("b.ckp.new123"));
}

TEST_F(OutputFilesTest, ResultsStayUntilThereAreNewOnes) {
  Write("b.run1.p", "results\n");
  // A directory with the name of a tree file makes the opening fail at the second run, when files
  // of the first may already have been dealt with.
  std::filesystem::create_directory("b.run2.t");
  EXPECT_EQ(Captured([this] { return PreparePrintFiles(files_); }), ERROR);
  EXPECT_THAT(printed, HasSubstr("   Could not open file \"b.run2.t\"\n"));
  EXPECT_EQ(CloseKSPrintFiles(files_), NO_ERROR);
  EXPECT_EQ(Read("b.run1.p"), "results\n");
  EXPECT_FALSE(Exists("b.run2.p"));

  std::filesystem::remove("b.run2.t");
  EXPECT_EQ(PreparePrintFiles(files_), NO_ERROR);
  // Even a successful preparation leaves the old text in place; the first write below replaces it.
  EXPECT_EQ(Read("b.run1.p"), "results\n");
  EXPECT_EQ(files_.fpParm[0].Write("new\n"), NO_ERROR);
  EXPECT_EQ(Read("b.run1.p"), "new\n");
}

TEST_F(OutputFilesTest, LeavesTheFilesOfARunThatGoesOn) {
  // Plays the part of another analysis: as long as this file is open, neither a new nor a
  // continued run may take over its name.
  SampleFile other = OpenNewSampleFile("b.run2.t");
  EXPECT_EQ(other.Write("results\n"), NO_ERROR);
  EXPECT_EQ(Captured([this] { return PreparePrintFiles(files_); }), ERROR);
  EXPECT_THAT(printed, HasSubstr("   Another run is writing to file \"b.run2.t\"."));
  EXPECT_EQ(Captured([this] { return ReusePreviousResults(files_, results_); }), ERROR);
  EXPECT_THAT(printed, HasSubstr("   Another run is writing to file \"b.run2.t\"."));
  EXPECT_EQ(Read("b.run2.t"), "results\n");
  EXPECT_EQ(other.Close(), NO_ERROR);
  EXPECT_EQ(PreparePrintFiles(files_), NO_ERROR);

  // From its start on, before there are results, and whatever the number of runs.
  chainParams.numRuns = 1;
  chainParams.mcmcDiagn = NO;
  // files_ is still open from the call above, so its "b.run1.p" blocks this one, although a single
  // run would itself write to "b.p".
  RunFiles second;
  EXPECT_EQ(Captured([&] { return PreparePrintFiles(second); }), ERROR);
  EXPECT_THAT(printed, HasSubstr("   Another run is writing to file \"b.run1.p\"."));
}

TEST_F(OutputFilesTest, ResultsStayUnlessTheUserGivesThemUp) {
  // Lets the question be asked. No yes is given here, so the call fails and has to leave the old
  // file alone and create no other.
  settings.noWarn = NO;
  Write("b.run2.t", "results\n");
  EXPECT_EQ(Captured([this] { return PreparePrintFiles(files_); }), ERROR);
  EXPECT_THAT(printed, HasSubstr("   Do you want to overwrite these results? (yes/no): "));
  EXPECT_THAT(printed, HasSubstr("   Please specify a different file name"));
  EXPECT_EQ(Read("b.run2.t"), "results\n");
  EXPECT_FALSE(Exists("b.run1.p"));
  EXPECT_FALSE(settings.noWarn);
}

TEST_F(OutputFilesTest, AppendsWhereFilesMayNotBeReplaced) {
  settings.autoOverwrite = NO;
  chainParams.numRuns = 1;
  // The old text breaks off in the middle of a line. A line break must come before the new text,
  // or "ki" and "more" would run together.
  Write("b.p", "results of a run that was ki");
  EXPECT_EQ(Captured([this] { return PreparePrintFiles(files_); }), NO_ERROR);
  EXPECT_THAT(printed, HasSubstr("   Appending to file \"b.p\"\n"));
  EXPECT_EQ(files_.fpParm[0].Write("more\n"), NO_ERROR);
  EXPECT_EQ(Read("b.p"), "results of a run that was ki\nmore\n");
}

// The samples of two analyses with the same name: generations 0, 10 and 20, then half a line.
class EarlierResultsTest : public OutputFilesTest {
 protected:
  void SetUp() override {
    OutputFilesTest::SetUp();
    chainParams.numRuns = 1;
    // The checkpoint lies at generation 10, so the samples of generation 20 and the half line
    // behind them are to be cut off.
    results_.lastGeneration = 10;
    for (const char* name : {"b.p", "b.mcmc"}) {
      Write(name, kEarlierRows + kRows + "20\t3\n3");
    }
    Write("b.t", kEarlierTrees + kTrees + "   tree gen.20 = (1);\n   tree gen");
  }

  // The earlier block goes up to generation 90, beyond the checkpoint. It must stay whole, so the
  // cut has to be looked for in the last block only.
  const std::string kEarlierRows = "[ID: 1]\nGen\tLnL\n0\t1\n90\t1\n";
  const std::string kRows = "[ID: 2]\nGen\tLnL\n0\t1\n10\t2\n";
  const std::string kEarlierTrees = "#NEXUS\nbegin trees;\n   tree gen.90 = (1);\nend;\n";
  const std::string kTrees = "#NEXUS\nbegin trees;\n   tree gen.0 = (1);\n   tree gen.10 = (2);\n";
};

TEST_F(EarlierResultsTest, AreKeptUpToTheCheckpoint) {
  const std::string old = Read("b.t");
  ASSERT_EQ(ReusePreviousResults(files_, results_), NO_ERROR);
  // Counts the trees of generations 0 and 10 in the last block, not that of generation 90 in the
  // earlier one.
  EXPECT_EQ(results_.numTreeSamples, 2);
  EXPECT_EQ(Read("b.mcmc"), kEarlierRows + kRows);
  EXPECT_EQ(Read("b.t"), kEarlierTrees + kTrees + "end;\n");
  EXPECT_EQ(Read("b.t~"), old);
  EXPECT_EQ(files_.fpParm[0].Write("20\t4\n"), NO_ERROR);
  EXPECT_EQ(Read("b.p"), kEarlierRows + kRows + "20\t4\n");

  // Appending again, soon after, keeps the backup with more samples.
  EXPECT_EQ(CloseKSPrintFiles(files_), NO_ERROR);
  // By now the tree of generation 20 is only in the backup; replacing that with the shorter "b.t"
  // would lose it.
  RunFiles again;
  ASSERT_EQ(ReusePreviousResults(again, results_), NO_ERROR);
  EXPECT_EQ(Read("b.t"), kEarlierTrees + kTrees + "end;\n");
  EXPECT_EQ(Read("b.t~"), old);
}

TEST_F(EarlierResultsTest, AllStayWhenOneIsMissing) {
  const std::string old = Read("b.p");
  // The missing file must be noticed before the others are changed, so "b.p" keeps its text and
  // neither a backup nor a new file is left beside it.
  std::filesystem::remove("b.mcmc");
  EXPECT_EQ(Captured([this] { return ReusePreviousResults(files_, results_); }), ERROR);
  EXPECT_THAT(printed, HasSubstr("   Could not open file \"b.mcmc\"\n"));
  EXPECT_EQ(Read("b.p"), old);
  EXPECT_FALSE(Exists("b.p~"));
  EXPECT_FALSE(Exists("b.p.new"));
}

TEST_F(EarlierResultsTest, RunsMustHaveTheSameSamples) {
  chainParams.numRuns = 2;
  for (const char* name : {"b.run1.p", "b.run2.p"}) Write(name, kRows);
  Write("b.run1.t", kTrees);
  Write("b.run2.t", kEarlierTrees);
  // High enough to count the tree of generation 90, the only one in "b.run2.t". Run 1 has two, so
  // the message compares 1 with 2.
  results_.lastGeneration = 100;
  EXPECT_EQ(Captured([this] { return ReusePreviousResults(files_, results_); }), ERROR);
  EXPECT_THAT(printed,
              HasSubstr("   File \"b.run2.t\" has 1 trees up to generation 100, others have 2\n"));

  // Now the rows differ as well, 1 against 2. This message is expected although the tree files
  // still disagree.
  Write("b.run2.p", "[ID: 2]\nGen\tLnL\n10\t2\n");
  EXPECT_EQ(Captured([this] { return ReusePreviousResults(files_, results_); }), ERROR);
  EXPECT_THAT(
      printed,
      HasSubstr("   File \"b.run2.p\" has 1 samples up to generation 100, others have 2\n"));
}

TEST_F(EarlierResultsTest, NoSampleBeforeTheCheckpointMayBeMissing) {
  // Reading stops at generation 10, but the last sample should be that of 20, so something is
  // missing in between.
  results_.lastSample = 20;
  EXPECT_EQ(Captured([this] { return ReusePreviousResults(files_, results_); }), ERROR);
  const std::string ending = "is that of generation 10, it should be 20\n";
  EXPECT_THAT(printed, HasSubstr("   The last sample in file \"b.p\" " + ending));

  // With the checkpoint moved to 20 that row counts too, and the same files are accepted.
  results_.lastGeneration = results_.lastSample = 20;
  EXPECT_EQ(Captured([this] { return ReusePreviousResults(files_, results_); }), NO_ERROR);
  EXPECT_EQ(files_.lastSample, 20);
}

TEST_F(EarlierResultsTest, SteppingStonesAddUp) {
  chainParams.isSS = YES;
  chainParams.numStepsSS = 4;
  chainParams.mcmcDiagn = NO;
  // Two of the four steps are done, so the row of step 3 is cut off and has to be sampled again.
  results_.lastStep = 2;
  const std::string steps = "[ID: 2]\nStep\tPower\trun1\taSplit0\n  1\t0.9\t-2.5\t0.25\n";
  Write("b.ss", steps + "  2\t0.5\t-4\t0.5\n  3\t0.1\t-8\t0.75\n");
  ASSERT_EQ(ReusePreviousResults(files_, results_), NO_ERROR);
  EXPECT_EQ(Read("b.ss"), steps + "  2\t0.5\t-4\t0.5\n");
  // The sum of the steps kept: -2.5 + -4 = -6.5. The split frequencies have one place for each of
  // the four steps, with 0 for those still to come.
  EXPECT_THAT(results_.marginalLnL, ElementsAre(-6.5));
  EXPECT_THAT(results_.splitFrequencies, ElementsAre(0.25, 0.5, 0.0, 0.0));

  EXPECT_EQ(CloseKSPrintFiles(files_), NO_ERROR);
  RunFiles again;
  // The row of step 2 ends after two of the four columns, which must be an error rather than a
  // step with missing values.
  Write("b.ss", steps + "  2\t0.5\n");
  EXPECT_EQ(Captured([&] { return ReusePreviousResults(again, results_); }), ERROR);
  EXPECT_THAT(printed, HasSubstr("not enough ellements on the string :  2\t0.5  "));
}

}  // namespace
}  // namespace kestrel

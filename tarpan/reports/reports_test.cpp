/*
 * Checks the run header, the closing summaries and the tree files against small trees. Printed
 * reports run inside Capture, which returns their standard output, while the file tests point the
 * global runFiles at the test's folder and read the results back. The expected numbers follow from
 * the round values that MakePartition fills in.
 */
#include <gmock/gmock.h>

#include "common/testing/folder_test.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/reports/closing_summary.hpp"
#include "tarpan/reports/result_files.hpp"
#include "tarpan/reports/run_header.hpp"
#include "tarpan/trees/testing/test_tree.hpp"

namespace tarpan {
namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// All rates are 0.5 but the last, which is 2.0. Reports give rates relative to the last one, hence
// the 0.250000 and 1.000000 in the tests. Four states need 4 * 3 / 2 = 6 rates. With fewer than
// two states back() would have no element.
partitionInfo MakePartition(int dataType, int states) {
  partitionInfo partition;
  partition.dataType = dataType;
  partition.states = states;
  partition.substitutionRates.assign(states * (states - 1) / 2, 0.5);
  partition.substitutionRates.back() = 2.0;
  partition.frequencies.assign(states, 1.0 / states);
  return partition;
}

template <class Report>
std::string Capture(const Report& report) {
  // The capture belongs to the whole process, so calls can't be nested, and it ends only once the
  // report has returned.
  testing::internal::CaptureStdout();
  report();
  return testing::internal::GetCapturedStdout();
}

TEST(RunHeaderTest, TellsOfTreesAloneWhenThereIsNoAlignment) {
  TestTree tree(4);
  tree.adef.mode = CONSENSUS_TREE;
  tree.adef.treeTaxaOnly = true;
  tree.tr.invocation = "tarpanHPC-SSE3 -J MR ";
  EXPECT_THAT(Capture([&] { printModelAndProgramInfo(tree.tr, tree.adef); }),
              AllOf(HasSubstr("\nTarpan consensus tree computation\n\n\n"
                              "Tarpan was called as follows:\n\ntarpanHPC-SSE3 -J MR \n\n\n"),
                    Not(HasSubstr("Alignment")), Not(HasSubstr("estimated"))));
}

TEST(RunHeaderTest, SaysWhichProteinRatesAreNotFitted) {
  TestTree tree(4);
  tree.tr.partitionData = {MakePartition(AA_DATA, 20), MakePartition(AA_DATA, 20)};
  tree.tr.partitionData[0].protModels = GTR;
  tree.tr.partitionData[1].protModels = GTR;
  EXPECT_THAT(Capture([&] { printModelAndProgramInfo(tree.tr, tree.adef); }),
              HasSubstr("Substitution Matrix: GTR\n"));
  // One changed partition makes the two kinds meet, and then both partitions lose their fit.
  tree.tr.partitionData[1].protModels = GTR_UNLINKED;
  EXPECT_THAT(Capture([&] { printModelAndProgramInfo(tree.tr, tree.adef); }),
              AllOf(HasSubstr("Matrix: GTR, at its start values\n"),
                    HasSubstr("Matrix: GTR_UNLINKED, at its start values\n")));
}

class EvaluationSummaryTest : public testing::Test {
 protected:
  // Ten taxa give an unrooted tree of 2 * 10 - 3 = 17 branches, the gap between the two counts in
  // the tests below.
  EvaluationSummaryTest() : tree_(10) {
    tree_.MakeRandom(1);
    tree_.adef.mode = MODEL_OPTIMIZATION;
    tree_.tr.partitionData = {MakePartition(DNA_DATA, 4)};
  }
  std::string Summary() {
    return Capture([&] { finalizeInfoFile(tree_.tr, tree_.adef); });
  }
  TestTree tree_;
};

TEST_F(EvaluationSummaryTest, ListsTheModel) {
  EXPECT_THAT(Summary(), AllOf(HasSubstr("(BR-LEN): 26\n"), HasSubstr("(NO-BR-LEN): 9\n"),
                               HasSubstr("rate C <-> T: 0.250000\nrate G <-> T: 1.000000\n\n"
                                         "freq pi(A): 0.250000\n")));
}

TEST_F(EvaluationSummaryTest, CountsTheSpeedsOfPartitionsThatShareLengths) {
  tree_.tr.partitionData.assign(3, MakePartition(DNA_DATA, 4));
  // Three partitions have 3 * 9 parameters and two free relative speeds, which makes 29. The 17
  // shared lengths bring it to 46.
  EXPECT_THAT(Summary(), AllOf(HasSubstr("(BR-LEN): 46\n"), HasSubstr("(NO-BR-LEN): 29\n")));
}

TEST_F(EvaluationSummaryTest, CountsParametersOfDnaOnly) {
  tree_.tr.partitionData.push_back(MakePartition(GENERIC_32, 3));
  // One partition that isn't DNA is enough to drop the counts. With three states the rates run
  // 0-1, 0-2, 1-2, so the 2.0 belongs to the last pair.
  EXPECT_THAT(
      Summary(),
      AllOf(Not(HasSubstr("AIC-TEST")),
            HasSubstr("rate 0 <-> 2: 0.250000\nrate 1 <-> 2: 1.000000\n\nfreq pi(0): 0.333333\n"
                      "freq pi(1): 0.333333\nfreq pi(2): 0.333333\n\n")));
}

TEST(SearchSummaryTest, NamesTheFirstOfTheBestSearches) {
  TestTree tree(4);
  tree.adef.numberOfRuns = 3;
  // Runs 1 and 2 tie, and the lower number has to win.
  tree.tr.runLikelihoods = {-100, -90, -90};
  EXPECT_THAT(Capture([&] { finalizeInfoFile(tree.tr, tree.adef); }),
              AllOf(HasSubstr("Average Likelihood   : -93.333333\n"),
                    HasSubstr("Best Likelihood in run number 1: likelihood -90.000000\n")));
}

class ResultFilesTest : public common::FolderTest {
 protected:
  ResultFilesTest() : tree_(4) {
    runFiles.resultFileName = Path("result");
    runFiles.logFileName = Path("log");
    runFiles.checkpointFileName = Path("checkpoint");
    tree_.Read("(t1,t2,(t3,t4));");
  }
  // The paths are global and would still name this folder in later tests.
  ~ResultFilesTest() override { runFiles = {}; }

  TestTree tree_;
};

TEST_F(ResultFilesTest, HoldTheLatestTreeOfEachSearch) {
  tree_.adef.numberOfRuns = 2;
  tree_.tr.rateHetModel = GAMMA;
  printResult(tree_.tr, tree_.adef, false);
  EXPECT_EQ(Read("result.RUN.0"), tree_.Text());
  tree_.tr.currentRun = 1;
  printResult(tree_.tr, tree_.adef, false);
  // The final tree replaces the intermediate one. Had it been appended, the file would still start
  // with the bare topology.
  printResult(tree_.tr, tree_.adef, true);
  EXPECT_THAT(Read("result.RUN.1"), AllOf(StartsWith("((t3:0.1"), EndsWith("):0.0;\n")));
  tree_.tr.rateHetModel = CAT;
  printResult(tree_.tr, tree_.adef, true);
  EXPECT_EQ(Read("result.RUN.1"), tree_.Text());
}

TEST_F(ResultFilesTest, NumberTheCheckpoints) {
  tree_.adef.writeIntermediateTrees = true;
  tree_.tr.likelihood = -5.0;
  printLog(tree_.tr, tree_.adef, false);
  printLog(tree_.tr, tree_.adef, false);
  // The log keeps both lines, and the number that ends a line is that of its checkpoint file.
  EXPECT_THAT(Read("log"), AllOf(HasSubstr(" -5.000000 0\n"), EndsWith(" -5.000000 1\n")));
  EXPECT_EQ(Read("checkpoint.1"), tree_.Text());
}

}  // namespace
}  // namespace tarpan

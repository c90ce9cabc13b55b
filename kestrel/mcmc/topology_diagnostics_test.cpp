/*
 * Feeds hand-written trees of three runs to the split comparison and checks the deviations against
 * values worked out by hand. Each sample goes both to the tree files and to the object under test,
 * because removing burn-in may need to read old trees back from the files. The fixture therefore
 * opens the files and writes their headers before it makes the object. Together the tests cover
 * the averages and maxima, the frequency a split needs to count, and the removal of old samples.
 */
#include "kestrel/mcmc/topology_diagnostics.hpp"

#include <cmath>

#include <gmock/gmock.h>

#include "kestrel/model/chain_trees.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/output_files.hpp"
#include "kestrel/samples/tree_lines.hpp"

namespace kestrel {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Optional;

// Its splits are {2,3} and {4,5}. The bracketed comment holds a parenthesis and letters that must
// not be taken for part of the tree.
const char* const kFirst = "((2:0.1,3:0.1)[&B x (1)]:0.1,(4:0.1,5:0.1):0.1,1:0.1)";
// Its splits are {2,3} and {2,3,4}.
const char* const kSecond = "(((2,3),4),5,1)";  // shares a split with the first
// Its splits are {2,4} and {3,5}, none of them in the first tree.
const char* const kThird = "((2,4),(3,5),1)";

// Three runs of a tree of five taxa; its trees are in the files too.
class TopologyDiagnosticsTest : public KestrelTest {
 protected:
  void SetUp() override {
    ASSERT_EQ(Execute(DataBlock({"a ACGA", "b ACTA", "c AAGA", "d ACGT", "e ACGG"})), NO_ERROR);
    chainParams.chainFileName = "x";
    chainParams.numRuns = 3;
    chainParams.allComps = YES;
    tree_ = PrintedTrees().at(0);
    ASSERT_EQ(PreparePrintFiles(files_), NO_ERROR);
    for (std::vector<SampleFile>& row : files_.fpTree) {
      ASSERT_EQ(row[0].Write(TreeFileHeader(*tree_)), NO_ERROR);
    }
    // Comes after the settings, as the number of runs and the file names are taken over when the
    // object is made.
    splits_ = MakeSampledSplits();
  }
  ~TopologyDiagnosticsTest() override { static_cast<void>(CloseKSPrintFiles(files_)); }

  // One sample of each run.
  void Sample(const std::vector<const char*>& trees) {
    ++generation_;
    for (int run = 0; run < 3; ++run) {
      const std::string line =
          "   tree gen." + std::to_string(generation_) + " = [&U] " + trees[run] + ";\n";
      ASSERT_EQ(files_.fpTree[run][0].Write(line), NO_ERROR);
      ASSERT_EQ(splits_->AddTree(run, *tree_, line), NO_ERROR);
    }
  }

  int generation_ = 0;
  const Param* tree_ = nullptr;
  RunFiles files_;
  std::unique_ptr<SampledSplits> splits_;
};

TEST_F(TopologyDiagnosticsTest, ComparesSplitFrequencies) {
  Sample({kFirst, kFirst, kSecond});
  EXPECT_EQ(splits_->NumSamples(), 1);
  // Of three splits, two are in two runs or in one.
  const KesFlt deviation = std::sqrt(1.0 / 3.0);
  // {2,3} is in all runs and deviates by 0. {4,5} has frequencies 1, 1, 0 and {2,3,4} has 0, 0, 1,
  // each with a deviation of sqrt(1/3) = 0.577. The average over three splits is 0.385.
  EXPECT_THAT(splits_->Deviations(1), ElementsAre(Optional(DoubleNear(deviation * 2 / 3, 1e-12))));
  EXPECT_THAT(splits_->Deviation(0, 1, 0), Optional(0.0));
  testing::internal::CaptureStdout();
  splits_->PrintComparisons();
  // For runs 1 and 3, two of three splits have frequencies 1 and 0, which deviate by sqrt(1/2) =
  // 0.707; the average is 0.471. Runs 1 and 2 have the same tree and so only two splits.
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   Pairwise average standard deviation of split frequencies (upper diagonal)\n"
            "      and number of qualifying splits for each comparison (lower diagonal):\n\n"
            "               1      2      3 \n"
            "        -----------------------\n"
            "      1 |         0.000  0.471 \n"
            "      2 |      2         0.471 \n"
            "      3 |      3      3        \n\n");
  // The setting is read at each comparison, so the same counts now give the largest deviation
  // instead of the average.
  chainParams.diagnStat = MAXSTDDEV;
  EXPECT_THAT(splits_->Deviations(1), ElementsAre(Optional(DoubleNear(deviation, 1e-12))));
}

TEST_F(TopologyDiagnosticsTest, LeavesOutRareSplits) {
  for (int i = 0; i < 3; ++i) Sample({kFirst, kFirst, kFirst});
  // Three counts in 30 samples are a frequency of 0.1, which still qualifies. In 31 they are
  // 0.097, and with no split left there is no deviation at all.
  EXPECT_THAT(splits_->Deviations(30), ElementsAre(Optional(0.0)));
  EXPECT_THAT(splits_->Deviations(31), ElementsAre(std::nullopt));
}

// The second sample to go is no longer in memory where the first one is.
TEST_F(TopologyDiagnosticsTest, ForgetsTheBurnin) {
  chainParams.numGen = 2000;
  for (const bool saveTrees : {NO, YES}) {
    chainParams.saveTrees = saveTrees;
    splits_ = MakeSampledSplits();
    ASSERT_EQ(splits_->AddEarlierSamples(), NO_ERROR);
    // 0 in the first round. The second finds the 4 samples that the first has written to the
    // files.
    const int numEarlier = splits_->NumSamples();
    Sample({kFirst, kThird, kThird});
    Sample({kThird, kFirst, kThird});
    Sample({kFirst, kFirst, kFirst});
    ASSERT_EQ(splits_->RemoveSamples(1, numEarlier + 1), NO_ERROR);
    Sample({kThird, kThird, kThird});
    // The runs now hold the first tree once, twice and once in three samples. Frequencies of 1/3,
    // 2/3 and 1/3 deviate by 0.19, and the splits of the third tree do the same.
    EXPECT_THAT(splits_->Deviations(3), ElementsAre(Optional(testing::Gt(0.1))));
    ASSERT_EQ(splits_->RemoveSamples(numEarlier + 2, numEarlier + 2), NO_ERROR);
    // Removed samples still count here, which keeps the numbers given to RemoveSamples() stable.
    EXPECT_EQ(splits_->NumSamples(), numEarlier + 4);
    // What is left is the first and the third tree once in each run, so every split has frequency
    // 1/2 everywhere. Over 21 samples it would be 0.048, too rare to compare.
    EXPECT_THAT(splits_->Deviations(2), ElementsAre(Optional(0.0)));
    EXPECT_THAT(splits_->Deviations(21), ElementsAre(std::nullopt));
  }
}

}  // namespace
}  // namespace kestrel

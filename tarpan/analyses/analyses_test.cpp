/*
 * Runs the analyses of tree sets, of pairwise distances and of column weights on small example
 * data, and checks what they print and the result files they leave. TreeSetTest makes the example
 * tree, names result files in the test's folder and keeps the true tree as text; its Report hands
 * an analysis a set of trees. DistancesTest and ColumnWeightsTest build on it but make trees of
 * their own. The file names live in the global `runFiles`, which is set up before each test and
 * cleared after it.
 */
#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <map>
#include <numeric>
#include <sstream>

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"
#include "tarpan/analyses/calibrated_weights.hpp"
#include "tarpan/analyses/distances.hpp"
#include "tarpan/analyses/tree_set_scores.hpp"
#include "tarpan/analyses/tree_tests.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/models/model_start.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/start/starting_tree.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/threads/worker_threads.hpp"
#include "tarpan/trees/newick_writer.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;

constexpr const char* kOther = "((t1,t2),(t3,t4),(t5,t6));\n";

// The first tree of each set is the one on which the data evolved.
class TreeSetTest : public common::ProgramTest {
 protected:
  TreeSetTest() {
    runFiles.workdir = Folder() / "";
    runFiles.run_id = "r";
    // The folder and the id are set first, as the names have both in them: the tests read this one
    // as Tarpan_result.r.
    runFiles.resultFileName = ResultPath("result");
    runFiles.perSiteLLsFileName = ResultPath("perSiteLLs");
    tr.useFastScaling = false;
    truth = Tree2String(tr, tr.start->back);
  }
  ~TreeSetTest() override { runFiles = {}; }

  // Works on the fixture's `tr` and `adef`, so a test changes those before the call. The return
  // value is what went to stdout; result files are read separately.
  template <class Analysis>
  std::string Report(const Analysis& analyse, const std::string& trees) {
    Write("trees", trees);
    testing::internal::CaptureStdout();
    analyse(tr, adef, Folder() / "trees");
    return testing::internal::GetCapturedStdout();
  }

  OneThread threads;
  analysisDef adef;
  treeInstance tr = MakeExampleTree(threads, {.taxa = 6, .patterns = 100, .gaps = 0.0});
  std::string truth;
};

TEST_F(TreeSetTest, ListsTheBestTreeFirst) {
  const std::string report = Report(computeAllLHs, kOther + truth);
  // The true tree stands second in the file, so its index is 1. The list follows a blank line, and
  // one headed by tree 0 doesn't match.
  const std::size_t list = report.find("\n\n1 ");
  ASSERT_NE(list, std::string::npos) << report;
  std::istringstream scores(report.substr(list));
  int best = -1, other = -1;
  double first = 0.0, second = 0.0;
  ASSERT_TRUE(scores >> best >> first >> other >> second) << report;
  EXPECT_EQ(best, 1);
  EXPECT_EQ(other, 0);
  EXPECT_GT(first, second + 1.0);
  EXPECT_THAT(Read("Tarpan_result.r"), ContainsRegex("^[^\n]*t1:0\\.[^\n]*;\n[^\n]*;\n$"));
}

TEST_F(TreeSetTest, GivesEachColumnTheValueOfItsPattern) {
  // Three more columns, each like the first one.
  for (int column = 1; column <= 103; ++column) {
    tr.cdta.sortedColumn.push_back(column);
    tr.cdta.columnPattern.push_back(column <= 100 ? column - 1 : 0);
  }
  tr.cdta.patternWeight.assign(100, 1);
  // Column 1 and columns 101 to 103 share pattern 0, so it counts 1 + 3 = 4 times and all weights
  // add up to 103.
  tr.cdta.patternWeight[0] = 4;
  threadFixModelIndices(tr);
  const std::string report = Report(computePerSiteLLs, truth);
  const std::string label = "Tree 0: ";
  std::istringstream score(report.substr(report.find(label) + label.size()));
  double likelihood = 0.0;
  ASSERT_TRUE(score >> likelihood) << report;

  std::istringstream file(Read("Tarpan_perSiteLLs.r"));
  std::string trees, columns, name;
  file >> trees >> columns >> name;
  EXPECT_EQ(trees + " " + columns + " " + name, "1 103 tr1");
  std::vector<double> values;
  for (double value = 0.0; file >> value;) values.push_back(value);
  ASSERT_EQ(values.size(), 103U);
  EXPECT_EQ(values[102], values[0]);
  // Column by column the values add up to the score of the tree, up to the digits lost in
  // printing.
  EXPECT_NEAR(std::accumulate(values.begin(), values.end(), 0.0), likelihood, 1e-3);
}

TEST_F(TreeSetTest, SharesTheWeightAmongEqualTrees) {
  adef.boot = 12345;
  adef.numberOfRuns = 10;
  const std::string report = Report(computeELW, truth + truth + kOther);
  // The equal trees get about half the weight each, a little less where tree 2 takes a trace,
  // hence 4999. The last number of a row is the sum of the weights so far: about 0.5 in the first
  // row and 1.000000 in the last.
  EXPECT_THAT(report, AllOf(HasSubstr("Best-Scoring tree is tree 0 "),
                            ContainsRegex("\n[01]\t\t 0\\.(5000|4999)[0-9]* \t\t 0\\.(5000|4999)"),
                            ContainsRegex("\n2\t\t 0\\.0000[0-9]* \t\t 1\\.000000\n")));
}

TEST_F(TreeSetTest, CallsOnlyTheWrongTreeWorse) {
  Write("truth", truth);
  runFiles.tree_file = Folder() / "truth";
  adef.restart = true;
  adef.mode = MODEL_OPTIMIZATION;
  getStartingTree(tr, adef);
  EXPECT_THAT(Report(computeLHTest, truth + kOther),
              AllOf(ContainsRegex("Tree: 0 [^\n]* Significantly Worse:  No \\(5%\\),  No \\(2%\\), "
                                  " No \\(1%\\)\n"),
                    ContainsRegex("Tree: 1 [^\n]* Significantly Worse: Yes \\(5%\\), Yes \\(2%\\), "
                                  "Yes \\(1%\\)\n")));
}

TEST_F(TreeSetTest, CantTestByASingleColumn) {
  tr.fullSites = 1;
  EXPECT_THROW(computeLHTest(tr, adef, "trees"), RunEnd);
}

TEST_F(TreeSetTest, ListsTheDistancesOfAllPairs) {
  // Taxa 1 and 2 are equal, 3 and 4 have no data in common.
  tr.cdta.tipPatterns[2] = tr.cdta.tipPatterns[1];
  // On even patterns taxon 3 has no data and on odd ones taxon 4, so in none do both have some.
  // Against the other taxa each still has 50 patterns.
  for (int i = 0; i < 100; ++i) tr.cdta.tipPatterns[i % 2 == 0 ? 3 : 4][i] = 15;
  threadFixModelIndices(tr);
  testing::internal::CaptureStdout();
  computeDistances(tr, adef);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              AllOf(HasSubstr("Warning: t3 and t4 have no data in common"),
                    HasSubstr(" of 15 distances: ")));
  std::istringstream file(Read("Tarpan_distances.r"));
  std::map<std::string, double> distances;
  std::string first, second;
  for (double distance = 0.0; file >> first >> second >> distance;) {
    distances[first + " " + second] = distance;
  }
  EXPECT_EQ(distances.size(), 15U);
  EXPECT_LT(distances.at("t1 t2"), 1e-5);
  EXPECT_GT(distances.at("t1 t6"), 0.01);
  // Taxa 1 and 2 have the same codes, so their distances to t6 come from the same patterns.
  EXPECT_DOUBLE_EQ(distances.at("t1 t6"), distances.at("t2 t6"));
}

struct DistanceCase {
  std::string name;
  int rateHetModel;
  double branch;
  int constant = 0;                         // patterns
  std::vector<int> dataTypes = {DNA_DATA};  // each with lengths of its own
};
class DistancesTest : public TreeSetTest, public testing::WithParamInterface<DistanceCase> {};

TEST_P(DistancesTest, AreAsLongAsTheWaysThroughTheTree) {
  const auto& [name, rateHetModel, branch, constant, dataTypes] = GetParam();
  WorkerThreads twoThreads(2);
  treeInstance data = MakeExampleTree(twoThreads, {.taxa = 4,
                                                   .dataTypes = dataTypes,
                                                   .patterns = 2000,
                                                   .rateHetModel = rateHetModel,
                                                   .multiBranch = dataTypes.size() > 1,
                                                   .gaps = 0.0,
                                                   .minBranch = branch,
                                                   .maxBranch = branch});
  for (int tip = 2; tip <= 4; ++tip) {
    std::copy_n(data.cdta.tipPatterns[1].begin(), constant, data.cdta.tipPatterns[tip].begin());
  }
  threadFixModelIndices(data);
  adef.estimateInvariant = rateHetModel == GAMMA_I;
  initModel(data, adef);
  testing::internal::CaptureStdout();
  computeDistances(data, adef);
  testing::internal::GetCapturedStdout();
  std::istringstream file(Read("Tarpan_distances.r"));
  std::string first, second;
  double distances = 0.0;
  for (double distance = 0.0; file >> first >> second >> distance;) distances += distance;
  // Each tip's branch lies on three of the six ways, the inner one on four.
  double ways = 0.0;
  // With `start` at a tip, the walk meets the three other tips and the two inner nodes, and each
  // stands for the branch at its back. With five branches of length 0.15 the sum is (4 * 3 + 4) *
  // 0.15 = 2.4.
  for (const nodeptr p : PostOrder(data.start->back)) {
    const bool isInner = p->number > 4 && p->back->number > 4;
    ways += (isInner ? 4 : 3) * getBranchLength(data, ALL_BRANCH_SETS, p);
  }
  EXPECT_NEAR(distances / ways, 1.0, 0.1);
}
INSTANTIATE_TEST_SUITE_P(
    Data, DistancesTest,
    testing::Values(DistanceCase{"FarTaxa", GAMMA, 0.15},
                    DistanceCase{"InvariableSites", GAMMA_I, 0.4, 1000},
                    DistanceCase{"TwoPartitions", GAMMA, 0.7, 0, {BINARY_DATA, DNA_DATA}}),
    [](const auto& test) { return test.param.name; });

class ColumnWeightsTest : public TreeSetTest {
 protected:
  // The patterns belong to these columns.
  std::vector<int> Weigh(const std::vector<int>& columns) {
    treeInstance data = MakeExampleTree(threads, {.taxa = 6, .patterns = 100});
    data.useFastScaling = false;
    data.cdta.patternColumn = columns;
    data.secondaryStructurePairs = pairs;
    evaluateGenericInitrav(data, data.start);
    // Seeded anew in each call, as is std::rand below, so that all calls draw the same random
    // trees and their weights can be compared one by one.
    data.parsimonySeed = adef.parsimonySeed = 1;
    adef.numberOfRuns = 20;
    std::srand(1);
    testing::internal::CaptureStdout();
    morphologicalCalibration(data, adef);
    testing::internal::GetCapturedStdout();
    std::istringstream file(Read("Tarpan_weights.r"));
    return {std::istream_iterator<int>(file), {}};
  }
  std::vector<int> pairs;
};

TEST_F(ColumnWeightsTest, StandInTheOrderOfTheAlignment) {
  std::vector<int> columns(100);
  std::iota(columns.begin(), columns.end(), 1);
  std::vector<int> weights = Weigh(columns);
  ASSERT_EQ(weights.size(), 100U);
  // A weight counts random trees, here at most 20. The data evolved on the tree in hand, so the
  // average has to be over 10.
  EXPECT_GT(std::accumulate(weights.begin(), weights.end(), 0), 100 * 10);

  std::ranges::reverse(columns);
  std::ranges::reverse(weights);
  // Pattern 0 now belongs to column 100 and pattern 99 to column 1, so the same weights must come
  // out backwards.
  EXPECT_EQ(Weigh(columns), weights);

  // Two more columns pair with the first ones.
  pairs.assign(103, 0);
  // Pairs are entered both ways, with 0 for a column without a partner. Index 0 is unused because
  // columns count from 1.
  pairs[1] = 102;
  pairs[2] = 101;
  pairs[101] = 2;
  pairs[102] = 1;
  // Column 101 takes the weight of column 2 and column 102 that of column 1. The braces copy both
  // values before the vector grows.
  weights.insert(weights.end(), {weights[1], weights[0]});
  EXPECT_EQ(Weigh(columns), weights);
}

}  // namespace
}  // namespace tarpan

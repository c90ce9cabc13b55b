/*
 * Checks the ancestral states against a slow computation straight from the definition. Expected
 * walks the tree by recursion, with DataBehind for what lies behind a node and DataBehindBranch
 * for a stretch of branch in front of it, whose change comes from a textbook matrix exponential.
 * The test then reads the probabilities file number by number, in the order of nodes, columns and
 * states, and compares each with the expected value.
 */
#include "tarpan/analyses/ancestral_states.hpp"

#include <cmath>
#include <sstream>

#include <gtest/gtest.h>

#include "common/testing/folder_test.hpp"
#include "common/testing/matrix_exponential.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/records/testing/rate_matrix.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/threads/worker_threads.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

// What is behind p, by state at p's node.
std::vector<double> DataBehind(const treeInstance& tr, nodeptr p, int pattern, double rate);

std::vector<double> DataBehindBranch(const treeInstance& tr, nodeptr p, double share, int pattern,
                                     double rate) {
  const int model = tr.cdta.patternPartition[pattern];
  // `share` is the part of the branch to cross, 0.5 for the halves at the root. At rate 1 a z of
  // 0.64 is a length of 0.446, and half of it 0.223.
  const double length = -std::log(p->z[tr.multiBranch ? model : 0]) * share * rate;
  const common::Matrix change =
      common::TextbookExponential(RateMatrix(tr.partitionData[model]), length);
  const std::vector<double> below = DataBehind(tr, p, pattern, rate);
  std::vector<double> result(below.size());
  for (std::size_t i = 0; i < below.size(); ++i) {
    for (std::size_t j = 0; j < below.size(); ++j) result[i] += change[i][j] * below[j];
  }
  return result;
}

std::vector<double> Multiplied(std::vector<double> a, const std::vector<double>& b) {
  for (std::size_t i = 0; i < a.size(); ++i) a[i] *= b[i];
  return a;
}

std::vector<double> DataBehind(const treeInstance& tr, nodeptr p, int pattern, double rate) {
  if (!isTip(p->number, tr.mxtips)) {
    // The two other links of the ring lead to the parts behind p; p->back itself leads forward and
    // is left out.
    return Multiplied(DataBehindBranch(tr, p->next->back, 1.0, pattern, rate),
                      DataBehindBranch(tr, p->next->next->back, 1.0, pattern, rate));
  }
  const partitionInfo& partition = tr.partitionData[tr.cdta.patternPartition[pattern]];
  const std::uint32_t allowed =
      getBitVector(partition.dataType)[tr.cdta.tipPatterns[p->number][pattern]];
  std::vector<double> states(partition.states);
  // An ambiguous code allows several states and each counts 1: if `allowed` is 5, binary 101,
  // states 0 and 2 get 1 and the others 0.
  for (int i = 0; i < partition.states; ++i) states[i] = allowed >> i & 1;
  return states;
}

// The states at the node of p, or at the root.
std::vector<double> Expected(const treeInstance& tr, nodeptr p, int pattern) {
  const partitionInfo& partition = tr.partitionData[tr.cdta.patternPartition[pattern]];
  std::vector<double> rates(partition.gammaRates.begin(), partition.gammaRates.end());
  // With CAT a pattern has one rate of its own instead of the gamma rates.
  if (tr.rateHetModel == CAT) rates = {partition.perSiteRates[tr.cdta.rateCategory[pattern]]};
  std::vector<double> sums(partition.states);
  double total = 0.0;
  for (const double rate : rates) {
    const std::vector<double> values =
        p != nullptr ? DataBehind(tr, p, pattern, rate)
                     : Multiplied(DataBehindBranch(tr, tr.leftRootNode, 0.5, pattern, rate),
                                  DataBehindBranch(tr, tr.rightRootNode, 0.5, pattern, rate));
    // Rates are summed before the division below, so that a rate at which the data are likelier
    // weighs more.
    for (std::size_t i = 0; i < sums.size(); ++i) {
      sums[i] += values[i];
      total += values[i];
    }
  }
  for (double& sum : sums) sum /= total;
  return sums;
}

struct AncestralCase {
  std::string name;
  ExampleSettings settings;
};
class AncestralStatesTest : public common::FolderTest,
                            public testing::WithParamInterface<AncestralCase> {
 protected:
  ~AncestralStatesTest() override { runFiles = {}; }
};

TEST_P(AncestralStatesTest, AreWhatTheDataBelowSay) {
  runFiles.workdir = Folder() / "";
  runFiles.run_id = "r";
  WorkerThreads threads(3);
  treeInstance tr = MakeExampleTree(threads, GetParam().settings);
  tr.leftRootNode = tr.nodep[5];
  tr.rightRootNode = tr.nodep[5]->back;
  // The columns are the patterns from the last to the first.
  for (int i = 0; i < tr.cdta.endsite; ++i) {
    tr.cdta.columnPattern.push_back(i);
    // With 10 patterns, pattern 0 is column 10 and pattern 9 column 1, which is why the patterns
    // are read backwards below.
    tr.cdta.sortedColumn.push_back(tr.cdta.endsite - i);
  }
  computeAncestralStates(tr, {}, evaluateGenericInitrav(tr, tr.start));

  std::istringstream file(Read("Tarpan_marginalAncestralProbabilities.r"));
  // The left side isn't walked, which is right as long as the left root node is a tip: then the
  // inner nodes are all on this side.
  std::vector<nodeptr> nodes = PostOrder(tr.rightRootNode);
  std::erase_if(nodes, [&](nodeptr p) { return isTip(p->number, tr.mxtips); });
  nodes.push_back(nullptr);
  for (const nodeptr p : nodes) {
    std::string name;
    file >> name;
    EXPECT_EQ(name, p != nullptr ? std::to_string(p->number) : "ROOT");
    for (int pattern = tr.cdta.endsite - 1; pattern >= 0; --pattern) {
      for (const double expected : Expected(tr, p, pattern)) {
        // Still -1, which matches no probability, once the file has run out.
        double probability = -1.0;
        file >> probability;
        // The file has six decimals, so rounding alone can be off by 5e-7.
        EXPECT_NEAR(probability, expected, 2e-6);
      }
    }
  }
}

INSTANTIATE_TEST_SUITE_P(
    Data, AncestralStatesTest,
    testing::Values(AncestralCase{"Gamma", {.patterns = 10}},
                    AncestralCase{"Cat", {.patterns = 10, .rateHetModel = CAT}},
                    AncestralCase{"Partitions",
                                  {.dataTypes = {GENERIC_32, BINARY_DATA, DNA_DATA},
                                   .patterns = 10,
                                   .multiBranch = true}}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace tarpan

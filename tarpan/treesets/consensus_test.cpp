/*
 * Tests the consensus of small files of trees by the exact text of the result, so the order of
 * children and the labels count too. There is one case for each kind of consensus and one more for
 * equal trees that are written differently.
 */
#include "tarpan/treesets/consensus.hpp"

#include "tarpan/treesets/testing/tree_files.hpp"

namespace tarpan {
namespace {

using testing::HasSubstr;

struct ConsensusCase {
  std::string name;
  int consensusType;
  std::string trees, file, written;
};
class ConsensusTest : public TreeFilesTest, public testing::WithParamInterface<ConsensusCase> {};

TEST_P(ConsensusTest, HoldsTheFrequentSplits) {
  // The space in the last name makes the result need quotes.
  TestTree tree({"A", "B", "C", "D", "E", "F g"});
  tree.tr.consensusType = GetParam().consensusType;
  EXPECT_THAT(Run(tree, computeConsensusOnly, GetParam().trees),
              HasSubstr(" consensus tree written to file: "));
  EXPECT_EQ(Result(GetParam().file), GetParam().written);
}

// A with B is in 3 trees; C with D, E with F g, and D with F g are in 2 each. Only the first is a
// majority; the extended rule adds the next two, and D with F g then contradicts both.
constexpr const char* kFourTrees =
    "((A,B),(C,D),(E,'F g'));"
    "((A,B),(C,D),(E,'F g'));"
    "((A,B),(C,E),(D,'F g'));"
    "((A,E),(C,B),(D,'F g'));";
INSTANTIATE_TEST_SUITE_P(
    Trees, ConsensusTest,
    testing::Values(
        ConsensusCase{"Majority", 0, kFourTrees, "MajorityRuleConsensusTree",
                      "(A,B,(C,D,E,'F g'):1.0[75]);\n"},
        ConsensusCase{"ExtendedMajority", 1, kFourTrees, "MajorityRuleExtendedConsensusTree",
                      "(A,B,((C,D):1.0[50],(E,'F g'):1.0[50]):1.0[75]);\n"},
        ConsensusCase{"Strict", 2, kFourTrees, "StrictConsensusTree", "(A,B,C,D,E,'F g');\n"},
        ConsensusCase{"StrictOfEqualTrees", 2, "(A,(B,(C,(D,E))),'F g');('F g',A,(B,(C,(E,D))));",
                      "StrictConsensusTree",
                      "(A,'F g',(B,(C,(D,E):1.0[100]):1.0[100]):1.0[100]);\n"}),
    [](const auto& test) { return test.param.name; });

TEST_F(TreeFilesTest, ConsensusWantsAllTaxaInAllTrees) {
  TestTree tree({"A", "B", "C", "D"});
  EXPECT_THAT(RunRefused(tree, computeConsensusOnly, "((A,B),C,D);(A,B,C);"),
              HasSubstr("with 4 taxa, there is at least one tree with 3 taxa"));
}

}  // namespace
}  // namespace tarpan

#include "tarpan/treesets/bootstopping.hpp"

#include "tarpan/treesets/testing/tree_files.hpp"

namespace tarpan {
namespace {

using testing::HasSubstr;

TEST(TestFreqTest, IsPearsonsCorrelation) {
  const std::vector<double> values = {1, 2, 3, 6};
  EXPECT_EQ(testFreq(values, values), 1.0);
  EXPECT_EQ(testFreq(std::vector<double>{2, 2}, std::vector<double>{2, 2}), 1.0);
  EXPECT_EQ(testFreq(std::vector<double>{2, 2}, std::vector<double>{1, 1}), 0.0);
  EXPECT_EQ(testFreq({}, {}), 1.0);
  // Deviations -2, -1, 0, 3 and 1, -1, -1, 1.
  EXPECT_DOUBLE_EQ(testFreq(values, std::vector<double>{3, 1, 1, 3}), 2 / std::sqrt(14.0 * 4));
}

TreeSet Repeat(TestTree& tree, const std::vector<std::pair<std::string, int>>& texts) {
  TreeSet trees;
  for (const auto& [text, count] : texts) {
    tree.Read(text);
    for (int i = 0; i < count; ++i) trees.Add(tree.tr);
  }
  return trees;
}

class BootstopCriterionTest : public testing::TestWithParam<int> {};

TEST_P(BootstopCriterionTest, StopsOnlyWhenTheTreesAgree) {
  TestTree tree({"A", "B", "C", "D"});
  tree.tr.bootStopCriterion = GetParam();
  TreeSet same = Repeat(tree, {{"((A,B),C,D);", 48}});
  EXPECT_FALSE(bootStop(tree.tr, same));
  const auto agreement = bootStop(tree.tr, same);
  ASSERT_TRUE(agreement);
  EXPECT_TRUE(agreement->hasConverged);
  EXPECT_EQ(agreement->countBetter, 100);

  TreeSet mixed = Repeat(tree, {{"((A,B),C,D);", 25}, {"((A,C),B,D);", 24}});
  const auto conflict = bootStop(tree.tr, mixed);
  ASSERT_TRUE(conflict);
  EXPECT_FALSE(conflict->hasConverged);
  EXPECT_LT(conflict->countBetter, 20);
}
INSTANTIATE_TEST_SUITE_P(Criteria, BootstopCriterionTest,
                         testing::Values(FREQUENCY_STOP, MR_STOP, MRE_STOP, MRE_IGN_STOP));

// Of 50 trees, 25 have one split of four taxa and 25 the other. A half with k trees of the first
// kind has that in its consensus if k > 12, the other half then has the other split k times: of a
// possible distance of 2 * 25, the two differ by 2 * max(k, 25 - k).
TEST(WcCriterionTest, WeighsSplitsByTheirCounts) {
  TestTree tree({"A", "B", "C", "D"});
  tree.tr.bootStopCriterion = MR_STOP;
  const TreeSet trees = Repeat(tree, {{"((A,B),C,D);", 25}, {"((A,C),B,D);", 25}});
  const BootstopTest test = wcCriterion(tree.tr, trees);
  EXPECT_GE(test.average, 100 * 13 / 25.0);
  EXPECT_LE(test.average, 100 * 16 / 25.0);
  tree.tr.bootStopThreshold = 1.0;
  EXPECT_EQ(wcCriterion(tree.tr, trees).countBetter, 100);
}

TEST(WcCriterionTest, TestsRareSplitsUnlessToldNotTo) {
  TestTree tree({"A", "B", "C", "D", "E"});
  // The second most frequent split contradicts the first, a rarer one doesn't.
  const TreeSet trees =
      Repeat(tree, {{"((A,B),C,(D,E));", 20}, {"((A,C),D,(B,E));", 18}, {"((A,B),D,(C,E));", 12}});
  tree.tr.bootStopCriterion = MRE_STOP;
  const double tested = wcCriterion(tree.tr, trees).average;
  tree.tr.bootStopCriterion = MRE_IGN_STOP;
  EXPECT_NE(wcCriterion(tree.tr, trees).average, tested);
}

TEST_F(TreeFilesTest, BootstoppingReportsWhereAFileConverges) {
  TestTree tree({"A", "B", "C", "D"});
  tree.tr.bootStopCriterion = FREQUENCY_STOP;
  std::string trees;
  for (int i = 0; i < 120; ++i) trees += "((A,B),C,D);\n";
  EXPECT_THAT(Run(tree, computeBootStopOnly, trees),
              HasSubstr("50 \t\t\t 1.000000 \t\t\t\t 100\nConverged after 50 replicates\n"));
  tree.tr.bootStopCriterion = MR_STOP;
  EXPECT_THAT(Run(tree, computeBootStopOnly, "((A,B),C,D);"),
              HasSubstr("# Perms: wrf <= 3.00 %\n"
                        "Bootstopping test did not converge after 1 trees\n"));
}

}  // namespace
}  // namespace tarpan

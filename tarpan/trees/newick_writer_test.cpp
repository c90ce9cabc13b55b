/*
 * Checks the text of Tree2String and the branch lengths that go into it. The tests read small
 * trees and set outgroups, branch values, support or partition data by hand, so that the expected
 * numbers can be worked out. A length is minus the logarithm of a branch value, times a factor
 * that is 1 in most of these tests, so std::exp(-x) stands for length x.
 */
#include "tarpan/trees/newick_writer.hpp"

#include <cmath>

#include <gmock/gmock.h>

#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/bipartitions.hpp"
#include "tarpan/trees/testing/test_tree.hpp"

namespace tarpan {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;

// Taxon numbers follow the order of the names, so 1 is A and 5 is E.
struct RootCase {
  std::string name;
  std::vector<int> outgroup;
  std::string written;
  bool isWarned = false;
};
class OutgroupTest : public testing::TestWithParam<RootCase> {};

TEST_P(OutgroupTest, HoldsTheRoot) {
  TestTree tree({"A", "B", "C", "D", "E"});
  tree.Read("((A,B),C,(D,E));");
  tree.adef.outgroupGiven = true;
  tree.tr.outgroupNumbers = GetParam().outgroup;
  testing::internal::CaptureStdout();
  EXPECT_EQ(Tree2String(tree.tr, tree.tr.start->back, {.finalOutput = true}), GetParam().written);
  const std::string warning = testing::internal::GetCapturedStdout();
  if (GetParam().isWarned) {
    EXPECT_THAT(warning, HasSubstr("not monophyletic, using first outgroup \"B\""));
  } else {
    EXPECT_THAT(warning, IsEmpty());
  }
}
// The outgroup is written last, and {5, 4} shows that its order doesn't matter if it is a clade.
// {2, 3} is none, so B, the first of the list, is used alone. With all taxa listed there is none
// outside to look from, and again the first one, B, is taken, not taxon 1.
INSTANTIATE_TEST_SUITE_P(
    Outgroups, OutgroupTest,
    testing::Values(RootCase{"OneTaxon", {1}, "((B,(C,(D,E))),A);\n"},
                    RootCase{"TwoTaxa", {5, 4}, "(((A,B),C),(D,E));\n"},
                    RootCase{"AllButOne", {1, 2, 4, 5}, "(C,((D,E),(A,B)));\n"},
                    RootCase{"NoClade", {2, 3}, "(((C,(D,E)),A),B);\n", true},
                    RootCase{"AllTaxa", {2, 1, 3, 4, 5}, "(((C,(D,E)),A),B);\n", true}),
    [](const auto& test) { return test.param.name; });

TEST(NewickWriterTest, HalvesTheBranchOfTheRoot) {
  TestTree tree({"A", "B", "C"});
  tree.Read("(A,B,C);");
  tree.adef.outgroupGiven = true;
  tree.tr.outgroupNumbers = {2};
  for (treeNode& node : tree.tr.storage.nodes) node.z[0] = std::exp(-0.5);
  // The branch of B is 0.5 long and is split into 0.25 on either side of the root; the other two
  // keep 0.5.
  EXPECT_EQ(Tree2String(tree.tr, tree.tr.start->back,
                        {.withLengths = true, .finalOutput = true, .perGene = ALL_BRANCH_SETS}),
            "((C:0.50000000000000000000,A:0.50000000000000000000):0.25000000000000000000,"
            "B:0.25000000000000000000);\n");
  EXPECT_EQ(tree.tr.nodep[2]->z[0], std::exp(-0.5));
}

struct SupportCase {
  std::string name;
  bool rellTree, branchLabelSupport, printSHSupport;
  std::string inner, tip;
};
class SupportStyleTest : public testing::TestWithParam<SupportCase> {};

TEST_P(SupportStyleTest, ShowsTheSupportOfInnerBranches) {
  TestTree tree({"A", "B", "C", "D"});
  tree.Read("((A,B),C,D);");
  // Written as read, the value shows as 0.5; turned into a length it is -ln 0.5, or 0.693. So the
  // text tells which of the two a style uses.
  for (treeNode& node : tree.tr.storage.nodes) node.z[0] = 0.5;
  branchInfo info{.support = 87};
  const nodeptr inner = InnerBranches(tree.tr).front();
  // Both ends get the support, as the writer reads it at whichever end it comes to.
  inner->bInf = inner->back->bInf = &info;
  const auto& [name, rellTree, branchLabelSupport, printSHSupport, innerText, tip] = GetParam();
  const std::string text = Tree2String(tree.tr, tree.tr.start->back,
                                       {.rellTree = rellTree,
                                        .perGene = ALL_BRANCH_SETS,
                                        .branchLabelSupport = branchLabelSupport,
                                        .printSHSupport = printSHSupport});
  EXPECT_EQ(text, "(D" + tip + ",(A" + tip + ",B" + tip + ")" + innerText + ",C" + tip + ");\n");
}
INSTANTIATE_TEST_SUITE_P(
    Styles, SupportStyleTest,
    testing::Values(SupportCase{"NodeLabels", true, false, false, "87:0.50000000000000000000",
                                ":0.50000000000000000000"},
                    SupportCase{"BranchLabels", false, true, false, ":0.50000000000000000000[87]",
                                ":0.50000000000000000000"},
                    SupportCase{"BranchLabelsAfterLengths", false, false, true,
                                ":0.69314718055994528623[87]", ":0.69314718055994528623"}),
    [](const auto& test) { return test.param.name; });

TEST(BranchLengthTest, AreWeightedOverThePartitions) {
  TestTree tree({"A", "B", "C"});
  tree.tr.numBranches = 2;
  tree.tr.multiBranch = true;
  // The constructor has built the records already; they are built anew for two branch sets before
  // the tree is read.
  buildNodeRecords(tree.tr);
  tree.tr.fracchanges = {1.0, 2.0};
  tree.tr.partitionContributions = {0.25, 0.75};
  tree.Read("(A,B,C);");
  const nodeptr tip = tree.tr.nodep[1];
  hookup(tip, tip->back, std::vector<double>{std::exp(-1.0), 0.0});
  const double longest = -std::log(1e-15);  // for a branch value of 0
  EXPECT_DOUBLE_EQ(getBranchLength(tree.tr, 0, tip), 1.0);
  EXPECT_DOUBLE_EQ(getBranchLength(tree.tr, 1, tip), 2.0 * longest);
  // Set 0 has length 1 and weight 0.25. Set 1 has twice the longest and weight 0.75, which makes
  // 1.5 times the longest.
  EXPECT_DOUBLE_EQ(getBranchLength(tree.tr, ALL_BRANCH_SETS, tip), 0.25 + 1.5 * longest);
  // The two other branches still have the value 0.9 from reading, so the sum is about 1 + 2 *
  // 0.105 = 1.211.
  EXPECT_DOUBLE_EQ(treeLength(tree.tr, 0), 1.0 - 2 * std::log(0.9));
}

struct CoverageCase {
  std::string name;
  std::vector<std::string> taxa;  // of each partition
  std::string end;                // of the branch: a tip, or nothing for the inner branch
  double length;                  // the mean of 1, 2, 4 and 8, the lengths that the partitions have
};
class BranchCoverageTest : public testing::TestWithParam<CoverageCase> {};

TEST_P(BranchCoverageTest, DecidesWhichPartitionsCount) {
  const auto& [name, taxa, end, length] = GetParam();
  TestTree tree({"A", "B", "C", "D"});
  treeInstance& tr = tree.tr;
  tr.numBranches = 4;
  tr.multiBranch = true;
  buildNodeRecords(tr);
  tr.fracchanges.assign(4, 1.0);
  tr.partitionContributions.assign(4, 0.25);
  tree.Read("((A,B),C,D);");
  tr.coveredPartitions.resize(5);
  // taxa[i] lists the taxa with data in partition i. Letter A is taxon 1, and place 0 stays empty.
  for (std::size_t i = 0; i < taxa.size(); ++i) {
    for (const char taxon : taxa[i]) tr.coveredPartitions[taxon - 'A' + 1].set(i);
  }
  const nodeptr p = end.empty() ? InnerBranches(tr).front() : tr.nodep[end[0] - 'A' + 1];
  hookup(p, p->back, std::vector{std::exp(-1.0), std::exp(-2.0), std::exp(-4.0), std::exp(-8.0)});
  EXPECT_DOUBLE_EQ(getBranchLength(tr, ALL_BRANCH_SETS, p), length);
  EXPECT_DOUBLE_EQ(getBranchLength(tr, ALL_BRANCH_SETS, p->back), length);
}
// The weights are equal, so the result is the plain mean of the lengths that count. In
// NeighbourWithoutData only the first partition has A, B and one of C and D, which gives 1. In
// OnlyLongerWays none has all that, so those that join A to another taxon count: (2 + 4) / 2 = 3.
// In NoWay none has taxa on both sides of the inner branch, and all four count again.
INSTANTIATE_TEST_SUITE_P(
    Partitions, BranchCoverageTest,
    testing::Values(CoverageCase{"AllTaxa", {"ABCD", "ABCD", "ABCD", "ABCD"}, "A", 15.0 / 4},
                    CoverageCase{"TipWithOneGene", {"BCD", "BCD", "ABCD", "BCD"}, "A", 4.0},
                    CoverageCase{"NeighbourWithoutData", {"ABCD", "ACD", "AB", "A"}, "A", 1.0},
                    CoverageCase{
                        "FarTaxonWithoutData", {"ABCD", "ACD", "ABD", "BCD"}, "C", 11.0 / 3},
                    CoverageCase{"InnerBranch", {"ABCD", "ABC", "ABD", "ABCD"}, "", 4.5},
                    CoverageCase{"OnlyLongerWays", {"CD", "ACD", "AB", "A"}, "A", 3.0},
                    CoverageCase{"NoWay", {"CD", "AB", "B", "C"}, "", 15.0 / 4}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace tarpan

/*
 * Checks the distances between trees first on hand-made branch lists and then through the whole
 * comparetree command. The fixture runs a five-taxon matrix before each command test, because the
 * trees name the taxa a to e. Each of these tests then writes small tree files, runs the command
 * and compares the printed report and the .pairs and .dists files with values worked out by hand.
 */
#include <string>

#include <gmock/gmock.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/summary/comparetree_report.hpp"

namespace kestrel {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

TEST(TreeDistanceTest, SumsOverSharedAndUnsharedBranches) {
  // The tree lengths are 4 and 8, so the scaled terms are |1/4 - 2/8| = 0, 2/4 = 0.5, 3/8 = 0.375
  // and |1/4 - 3/8| = 0.125.
  const TreeBranches tree1 = {{0, 1.0}, {1, 2.0}, {3, 1.0}};
  const TreeBranches tree2 = {{0, 2.0}, {2, 3.0}, {3, 3.0}};
  const TreeDistances distances = CalculateTreeToTreeDistance(tree1, tree2);
  EXPECT_EQ(distances.rf, 2.0);
  EXPECT_DOUBLE_EQ(distances.rfBrlens, 1.0 + 2.0 + 3.0 + 2.0);
  EXPECT_DOUBLE_EQ(distances.rfScaled, 0.0 + 0.5 + 0.375 + 0.125);
}

class ComparetreeTest : public KestrelTest {
 protected:
  void SetUp() override {
    ASSERT_EQ(Execute("#NEXUS\n" + DataBlock({"a AC", "b AC", "c AC", "d AG", "e AG"})), NO_ERROR);
    // Burn-in is then a number of trees, as burnin=1 below expects.
    chainParams.relBurnin = NO;
  }
  void WriteTrees(const std::string& name, const std::vector<std::string>& trees) {
    std::string text = "#NEXUS\nbegin trees;\n";
    for (const std::string& tree : trees) text += "tree t = " + tree + ";\n";
    Write(name, text + "end;\n");
  }
};

constexpr const char* kPairBC = "(a:1,((b:1,c:1):1,d:1):1,e:1)";
constexpr const char* kPairBD = "(a:1,((b:1,d:1):1,c:1):1,e:1)";

TEST_F(ComparetreeTest, ComparesSplitsAndTrees) {
  WriteTrees("x.t", {kPairBC, kPairBC, kPairBD, kPairBC});
  WriteTrees("y.t", {kPairBC, kPairBD, kPairBD});
  ASSERT_EQ(Execute("comparetree filename1=x.t filename2=y.t outputname=xy;"), NO_ERROR) << printed;
  EXPECT_THAT(printed, AllOf(HasSubstr("Read 4 trees from last tree block of file \"x.t\""),
                             HasSubstr(".**..     3     1   0.750   0.333\n"),
                             HasSubstr("Mean(Robinson-Foulds with branch lengths)")));
  EXPECT_THAT(Read("xy.pairs"), HasSubstr("\t3\t1\t0.750\t0.333\n"));
  // The fourth tree of x.t has no partner. In the second pair {b,c} meets {b,d}: two unshared
  // branches of length 1, in trees of length 7, give 2/7 = 0.285714.
  EXPECT_EQ(Read("xy.dists"),
            "1\t0.000000\t0.000000\t0.000000\n"
            "2\t2.000000\t2.000000\t0.285714\n"
            "3\t0.000000\t0.000000\t0.000000\n");
}

TEST_F(ComparetreeTest, LeavesOutLengthsThatOneFileLacks) {
  WriteTrees("x.t", {kPairBC, kPairBC});
  WriteTrees("y.t", {"(a,((b,c),d),e)", "(a,((b,d),c),e)"});
  ASSERT_EQ(Execute("comparetree filename1=x.t filename2=y.t outputname=xy burnin=1;"), NO_ERROR)
      << printed;
  // One pair is left after the burn-in, and its row ends after the first distance because y.t has
  // no lengths.
  EXPECT_EQ(Read("xy.dists"), "1\t2.000000\n");
  EXPECT_THAT(printed, Not(HasSubstr("with branch lengths")));
}

TEST_F(ComparetreeTest, KeepsEarlierResultsWhenAFileIsMissing) {
  WriteTrees("x.t", {kPairBC});
  Write("xy.pairs", "results\n");
  EXPECT_EQ(Execute("comparetree filename1=x.t filename2=none.t outputname=xy;"), ERROR);
  EXPECT_EQ(Read("xy.pairs"), "results\n");
  // The missing second file has to be noticed before either output file is touched.
  EXPECT_FALSE(Exists("xy.dists"));
}

}  // namespace
}  // namespace kestrel

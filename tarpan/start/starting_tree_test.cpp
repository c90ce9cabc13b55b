/*
 * Checks how a search gets its first tree from a file: that it is read and fitted, that groups are
 * resolved in another way in each run yet repeatably, that constraints survive when parsimony adds
 * taxa, and that unsuitable trees end the run with the right message. The tests share one fixture,
 * which writes the tree file, points runFiles at it and turns on `restart`; a test then sets its
 * mode or constraint before it calls getStartingTree.
 */
#include "tarpan/start/starting_tree.hpp"

#include <set>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/trees/newick_writer.hpp"
#include "tarpan/trees/testing/test_tree.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

using testing::HasSubstr;

class StartingTreeTest : public common::ProgramTest {
 protected:
  // Clears the shared file names, so that the next test doesn't look for this one's tree.
  ~StartingTreeTest() override { runFiles = {}; }

  void GiveTree(const std::string& newick) {
    Write("a.tree", newick + "\n");
    runFiles.tree_file = Folder() / "a.tree";
    adef.restart = true;
  }
  // Writing always begins next to taxon 1, which therefore comes last in the text. So equal
  // strings don't hinge on where tr.start points.
  std::string Text() const { return Tree2String(tr, tr.nodep[1]->back); }

  // Members are made in this order: `tr` is built with `threads`, so `threads` has to stand before
  // it.
  OneThread threads;
  analysisDef adef;
  treeInstance tr = MakeExampleTree(threads, {.taxa = 6, .patterns = 30});
};

TEST_F(StartingTreeTest, ReadsATreeAndFitsItsBranches) {
  const std::string newick = "(t1:9,(t2:9,(t4:9,t6:9):9):9,(t3:9,t5:9):9);";
  GiveTree(newick);
  adef.mode = MODEL_OPTIMIZATION;
  getStartingTree(tr, adef);
  EXPECT_EQ(Text(), "((t2,(t4,t6)),(t3,t5),t1);\n");
  const double fitted = tr.likelihood;
  // A complete recomputation must give the value that the fit left behind, or some vector was
  // stale.
  EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), fitted, 1e-6);
  // A branch keeps its value in the records at both ends, so both are changed. Moving it away from
  // the fitted value must lower the likelihood, which shows that the branch was really optimised.
  std::fill_n(tr.start->z, 1, 0.5);
  std::fill_n(tr.start->back->z, 1, 0.5);
  EXPECT_LT(evaluateGenericInitrav(tr, tr.start), fitted);
}

// Several searches under a constraint are worth their time only if they begin in other places.
TEST_F(StartingTreeTest, DrawsAnotherTreeOfGroupsForEachRun) {
  // One group of all six taxa rules nothing out, so the random resolution alone shapes the tree.
  GiveTree("(t1,t2,t3,t4,t5,t6);");
  adef.groupingConstraint = true;
  const auto drawTrees = [&](int seed) {
    tr.parsimonySeed = adef.parsimonySeed = seed;
    std::vector<std::string> trees;
    for (tr.currentRun = 0; tr.currentRun < 8; ++tr.currentRun) {
      getStartingTree(tr, adef);
      trees.push_back(Text());
    }
    return trees;
  };
  const std::vector<std::string> trees = drawTrees(1);
  EXPECT_GT(std::set(trees.begin(), trees.end()).size(), 2U);
  // The seed fixes the whole sequence of eight trees: the same seed repeats it, another one gives
  // a different sequence.
  EXPECT_EQ(drawTrees(1), trees);
  EXPECT_NE(drawTrees(2), trees);
}

struct ConstraintCase {
  std::string name, newick;
  bool analysisDef::*option;
  std::vector<std::set<int>> groups;
};
class ConstraintTest : public StartingTreeTest,
                       public testing::WithParamInterface<ConstraintCase> {};

// The data come from random trees that contradict the constraint.
TEST_P(ConstraintTest, HoldsWhenTheTreeLacksTaxa) {
  GiveTree(GetParam().newick);
  adef.*GetParam().option = true;
  adef.mode = PARSIMONY_ADDITION;
  for (unsigned seed = 1; seed <= 10; ++seed) {
    // The file names seven of the 14 taxa, so parsimony has to add the other seven, and it does so
    // on data that pull against the constraint.
    treeInstance data =
        MakeExampleTree(threads, {.taxa = 14, .patterns = 200, .minBranch = 0.9, .seed = seed});
    data.parsimonySeed = adef.parsimonySeed = seed;
    getStartingTree(data, adef);
    // The walk starts behind the tip at `start` and doesn't count that tip, so 13 means that all
    // 14 taxa are in the tree.
    EXPECT_EQ(countTips(data.start->back, data.mxtips), 13);
    EXPECT_TRUE(KeepsGroups(data, {1, 2, 3, 5, 6, 7, 9}, GetParam().groups));
  }
}

// The expected sets are the brackets of the Newick text. In "Groups", (t1,t5,t9) has three members
// without an order, so only {1, 5, 9} is asked for and no pair within it.
INSTANTIATE_TEST_SUITE_P(Trees, ConstraintTest,
                         testing::Values(ConstraintCase{"Backbone",
                                                        "(t1,(t6,(t5,t9)),(t2,(t7,t3)));",
                                                        &analysisDef::binaryConstraint,
                                                        {{5, 6, 9}, {5, 9}, {2, 3, 7}, {3, 7}}},
                                         ConstraintCase{"Groups",
                                                        "((t1,t5,t9),(t2,(t7,t3)),t6);",
                                                        &analysisDef::groupingConstraint,
                                                        {{1, 5, 9}, {2, 3, 7}, {3, 7}}}),
                         [](const auto& test) { return test.param.name; });

struct RefusedStart {
  std::string name;
  analysisMode mode;
  std::string newick, message;
};
class RefusedStartTest : public StartingTreeTest,
                         public testing::WithParamInterface<RefusedStart> {};

TEST_P(RefusedStartTest, SaysWhatTheModeNeeds) {
  GiveTree(GetParam().newick);
  adef.mode = GetParam().mode;
  testing::internal::CaptureStdout();
  // The run ends by an exception here, which lets the test go on and read the captured text.
  EXPECT_THROW(getStartingTree(tr, adef), RunEnd);
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr(GetParam().message));
}

// kWhole has all six taxa of the fixture and three subtrees at its top, so it is unrooted. kPart
// lacks t5 and t6.
const std::string kWhole = "(t1,(t2,(t4,t6)),(t3,t5));";
const std::string kPart = "(t1,(t2,t4),t3);";
// The first two cases look at different halves of one message: the end that both modes share, and
// the line that names the method of placement.
INSTANTIATE_TEST_SUITE_P(
    Modes, RefusedStartTest,
    testing::Values(
        RefusedStart{"NothingToAdd", PARSIMONY_ADDITION, kWhole, "already contains all taxa\n"},
        RefusedStart{"NothingToPlace", CLASSIFY_ML, kWhole, "using maximum likelihood, but\n"},
        RefusedStart{"DistancesOfAll", PAIRWISE_DISTANCES, kPart, "only allows for complete"},
        RefusedStart{"AncestorsWithoutRoot", ANCESTRAL_STATES, kWhole, "requires a rooted tree"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace tarpan

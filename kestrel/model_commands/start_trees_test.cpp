/*
 * Tests start trees through whole commands: each case reads trees and settings, runs startvals and
 * looks at the trees and parameters of the chains. Most trees are small enough to check by hand,
 * with heights that are sums of a few lengths. Refused settings are tested by their message and,
 * in several cases, by what the chain has kept.
 */
#include "kestrel/model_commands/start_trees.hpp"

#include <gmock/gmock.h>

#include "kestrel/model/tree_consistency.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {
namespace {

using testing::AllOf;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pointwise;

// One run of two chains on the taxa 1 to 5.
class StartTreesTest : public KestrelTest {
 protected:
  void SetUp() override {
    // With a second chain a test can set one and see that the other stays, or carry a tree from
    // one to the other.
    chainParams.numRuns = 1;
    chainParams.numChains = 2;
    Run(DataBlock({"a ACGTAC", "b ACGTCC", "c ACGTGC", "d ACGTTC", "e ACGTAC"}));
  }
  void ReadTree(const std::string& text) {
    // The trees name their tips by number, and the translation ties 1 to 5 to the taxa a to e.
    Run("begin trees;\ntranslate 1 a, 2 b, 3 c, 4 d, 5 e;\ntree " + text + ";\nend;");
  }
  void Refuse(const std::string& setting, const std::string& message) {
    EXPECT_EQ(Execute("startvals " + setting + ";"), ERROR) << setting;
    // The three blanks and the line break pin down the message from its start to the end of its
    // line.
    EXPECT_THAT(printed, HasSubstr("   " + message + "\n")) << setting;
  }
  static BinaryTree& Tree(int chain = 0) { return GetTreeFromIndex(0, chain, 0); }
  static std::string Text(int chain = 0) { return CladesOf(Tree(chain)); }
  static KesFlt LengthOf(int tip, int chain = 0) {
    // Tips count from 1 in the tree texts but from 0 in their index. The tip has to be in the
    // tree, as the result of the search is used unchecked.
    return (*std::ranges::find(Tree(chain).allDownPass, tip - 1, &TreeNode::index))->length;
  }
  static void ExpectConsistency() {
    // Covers each parameter, but only in chain 0.
    for (const Param& param : params) EXPECT_TRUE(IsTreeConsistent(param, {0, 0})) << param.name;
  }
};

TEST_F(StartTreesTest, TopologyAndLengths) {
  const std::string former = Text(1);
  ReadTree("t = ((2:0,4:0.2):0.3,(3:0.4,5:0.5):0.6,1:0.7)");
  // The command counts runs and chains from 1, so (1,1) is chain 0 here and chain 1 has to stay as
  // it was.
  Run("startvals tau(1,1)=t v(1,1)=t;");
  EXPECT_EQ(Text(), "((2,4),(3,5))");
  EXPECT_EQ(Text(1), former);
  EXPECT_EQ(LengthOf(5), 0.5);
  EXPECT_EQ(LengthOf(2), kMinBranchLength);  // a branch needs some length
  ExpectConsistency();
}

TEST_F(StartTreesTest, RefuseTreesThatDoNotFit) {
  ReadTree("t = ((2:1,4:1):1,(3:1,5:1):1,1:1)");
  ReadTree("bare = ((2,4),(3,5),1)");
  ReadTree("other = ((2:1,3:1):1,(4:1,5:1):1,1:1)");
  Run("startvals tau=t v=t;");
  Refuse("v=bare",
         "User tree 'bare' does not have branch lengths so it cannot be used in setting parameter "
         "'V'");
  // The chain pairs 2 with 4 while 'other' pairs 2 with 3, so the lengths have no branches to go
  // to.
  Refuse("v=other", "Topology of user tree 'other' wrong in setting parameter 'V'");
  Run("constraint together = 3 4; prset topologypr=constraints(together);");
  const std::string former = Text();
  // 't' joins 3 with 5, so 3 and 4 are no group in it.
  Refuse("tau=t", "Could not set the constraints for topology parameter 'Tau'");
  // The topology was tried on a copy, so the refusal leaves the chain's tree alone.
  EXPECT_EQ(Text(), former);
  Run("constraint apart negative = 2 3; prset topologypr=constraints(apart);");
  // A negative constraint forbids the group, and 'other' has just this pair of 2 and 3.
  Refuse("tau=other", "Could not set the constraints for topology parameter 'Tau'");
}

TEST_F(StartTreesTest, TaxaThatAreDeletedLeaveTheTree) {
  ReadTree("t = ((2:1,4:1):1,(3:1,5:2):1,1:1)");
  Run("delete 3; startvals tau=t v=t;");
  EXPECT_EQ(Text(), "((2,3),4)");  // b, d, e
  // Without c its parent has one child left and vanishes. The branch of e takes in the one below:
  // 2 + 1. As the fourth taxon that remains, e is tip 4.
  EXPECT_EQ(LengthOf(4), 3.0);
}

TEST_F(StartTreesTest, ClockTrees) {
  Run("prset brlenspr=clock:uniform;");
  // Tips 2 to 5 lie 3 from the root and tip 1 lies 3.00001 from it. The difference is within the
  // tolerance of 0.001, and the root takes the larger height.
  ReadTree("t = [&R] (((2:1,4:1):1,(3:1.5,5:1.5):0.5):1,1:3.00001)");
  // Tip 1 lies 2 from the root and the others 3, far beyond the tolerance.
  ReadTree("bent = [&R] (((2:1,4:1):1,(3:1.5,5:1.5):0.5):1,1:2)");
  ReadTree("unrooted = ((2:1,4:1):1,(3:1,5:1):1,1:1)");
  Run("startvals tau=t v=t;");
  EXPECT_EQ(Text(), "(1,((2,4),(3,5)))");
  EXPECT_DOUBLE_EQ(Tree().root->left->nodeDepth, 3.00001);
  ExpectConsistency();
  Refuse("v=bent",
         "Non-calibrated tips are not at the same level after setting up starting tree branch "
         "lengthes(V) from user tree 'bent'.");
  // The refused tree has not touched the height of the one before.
  EXPECT_DOUBLE_EQ(Tree().root->left->nodeDepth, 3.00001);
  Refuse("tau=unrooted",
         "Fail to copy trees due to difference in rootedness of source and destination. ");
  Run("prset treeagepr=fixed(6); startvals tau=t v=t;");
  // The fixed age replaces the height of about 3 that the user tree has.
  EXPECT_DOUBLE_EQ(Tree().root->left->nodeDepth, 6.0);
  ExpectConsistency();
}

// The lengths hold for rates from 0.5 to 1, and the clock rate has to follow.
TEST_F(StartTreesTest, CalibratedTrees) {
  Run("constraint pair = 2 4; calibrate pair=uniform(1,2); prset brlenspr=clock:uniform\n"
      "topologypr=constraints(pair) nodeagepr=calibrated clockratepr=exponential(10);");
  ReadTree("t = [&R] (((2:1,4:1):1,(3:1.5,5:1.5):0.5):1,1:3)");
  // The pair is at height 1 and its age is from 1 to 2, which gives the rates 1/2 to 1/1. The root
  // at height 3 then has the age 3 / 0.8 = 3.75.
  Run("startvals tau=t v=t clockrate=(0.8);");
  EXPECT_DOUBLE_EQ(Tree().root->left->age, 3.0 / 0.8);
  ExpectConsistency();
  Refuse("clockrate=(2)",
         "ERROR: Calibrated trees require clockrate in range from 0.500000 to 1.000000, while "
         "requested clockrate is:2.000000 for run:0 chain:0.");
  // The rate from before the refused command is back in place.
  EXPECT_EQ(GetParamVals(*modelSettings[0].clockRateParam, 0, 0)[0], 0.8);
}

// The rate has to give the whole tree its age.
TEST_F(StartTreesTest, TreesOfAFixedAge) {
  Run("prset brlenspr=clock:uniform treeagepr=fixed(6) clockratepr=exponential(10);");
  ReadTree("t = [&R] (((2:1,4:1):1,(3:1.5,5:1.5):0.5):1,1:3)");
  Run("startvals tau=t v=t; showparams;");
  // The height 3 of the user tree and the age 6 leave only the rate 3 / 6.
  EXPECT_DOUBLE_EQ(GetParamVals(*modelSettings[0].clockRateParam, 0, 0)[0], 0.5);
  ExpectConsistency();
  Run("prset treeagepr=fixed(6); prset clockratepr=fixed(0.1); startvals tau=t v=t;");
  // Now the rate is fixed as well, and the height has to give way: 6 * 0.1.
  EXPECT_DOUBLE_EQ(Tree().root->left->nodeDepth, 0.6);
  ExpectConsistency();
}

TEST_F(StartTreesTest, NamesTipsThatAreNotInTheData) {
  // The translation calls the third taxon 'cc', a name that the matrix lacks.
  Run("begin trees;\ntranslate 1 a, 2 b, 3 cc, 4 d, 5 e;\ntree t = ((1,4),(2,5),3);\nend;");
  Refuse("tau=t", "Tree 't' has the taxon 'cc', which is not in the data");
  Run("speciespartition sp = A: a b, B: c d, C: e; set speciespartition=sp;"
      "prset topologypr=speciestree brlenspr=clock:speciestreecoalescence;"
      "begin trees;\ntranslate 1 C, 2 A, 3 X;\ntree s = [&R] ((1:1,2:1):1,3:2);\nend;");
  // 'X' is neither a species nor a taxon, so the tips can't be read as numbers of species either.
  Refuse("spt=s", "Tree 's' has the tip 'X', which is no species of the data");
}

TEST_F(StartTreesTest, SpeciesPartBeforeTheirGenesDo) {
  Run("speciespartition sp = A: a b, B: c d, C: e; set speciespartition=sp;"
      "prset topologypr=speciestree brlenspr=clock:speciestreecoalescence;"
      "begin trees;\ntranslate 1 A, 2 B, 3 C;\ntree s = [&R] ((1:5,2:5):5,3:10);\nend;\n"
      "begin trees;\ntranslate 1 a, 2 b, 3 c, 4 d, 5 e;\n"
      "tree g = [&R] (((1:1,2:1):6,(3:2,4:2):5):4,5:11);\nend;");
  // The gene trees still have their random start here, and some of their genes join before the
  // species do.
  Refuse("spt=s",
         "User-specified species tree 's' is inconsistent with gene trees\n"
         "      They start at random: first set some that join species later ('startvals "
         "tau=<tree> v=<tree>').");
  // Settings take effect from left to right, so the species tree meets gene trees that already fit
  // it.
  Run("startvals tau=g v=g spt=s;");
}

// Their heights don't follow from the lengths alone.
TEST_F(StartTreesTest, TreesWithoutTipsInThePresent) {
  Run("calibrate a=fixed(10) b=fixed(20) c=fixed(30) d=fixed(40) e=fixed(50); prset nodeagepr="
      "calibrated brlenspr=clock:uniform clockratepr=exponential(10);");
  const KesFlt age = Tree().root->left->age;
  // Writes out the tree of chain 0 with its lengths, to be read back into chain 1. The ages of the
  // roots must then agree up to the rounding of the text.
  ReadTree("t = [&R] " + TextOf(Tree(), Lengths::kShown));
  Run("startvals tau(1,2)=t v(1,2)=t clockrate=(0.1);");
  EXPECT_NEAR(Tree(1).root->left->age, age, 1e-3);
}

// Whatever the age of the trees that the commands before have left.
TEST_F(StartTreesTest, FollowLowClockRates) {
  Run("prset brlenspr=clock:coalescence clockratepr=exponential(10);"
      "startvals clockrate=(3e-9); prset clockratepr=fixed(2.2e-9);");
  // Even at so low a rate the tip keeps a branch that was not cut to the minimum.
  EXPECT_GT(LengthOf(1), kMinBranchLength);
  Run("prset clockratepr=fixed(0.5);");
  EXPECT_EQ(Tree().root->left->age, 1.5);
}

TEST_F(StartTreesTest, RefuseAgesWithoutRoomForBranches) {
  // The refusal comes from prset itself, before a start tree is given.
  EXPECT_EQ(Execute("prset brlenspr=clock:uniform treeagepr=fixed(2e-8);"), ERROR);
  EXPECT_THAT(printed,
              HasSubstr("   Treeagepr is fixed to 2e-08, but a tree of 5 taxa has at least "
                        "an age of 3e-08\n"));
}

// The species tree is rooted even then.
TEST_F(StartTreesTest, GeneTreesMayWaitForTheirClock) {
  // The case compares nothing: what matters is that these commands go through in this order.
  Run("prset nodeagepr=calibrated; prset topologypr=speciestree; prset clockratepr=fixed(0.2);");
}

// The effective lengths that a tree carries, in the order of its branches.
struct ClockCase {
  std::string name, clock, param, values;
};
class StartRelaxedClockTest : public StartTreesTest,
                              public testing::WithParamInterface<ClockCase> {};

TEST_P(StartRelaxedClockTest, TakesTheValuesOfTheTree) {
  const ClockCase& param = GetParam();
  Run("prset brlenspr=clock:uniform clockvarpr=" + param.clock + ";");
  const std::string name = "[&B " + param.param + " ";
  // Each branch has its length and then, in brackets, the value of the clock. They differ on most
  // branches, so lengths taken by mistake would show: tip 2 has the length 1 but the value 2.
  ReadTree("t [&B " + param.param + "] = [&R] (((2:1" + name + "2],4:1" + name + "1.5]):1" + name +
           "1.25],(3:1.5" + name + "1.5],5:1.5" + name + "3]):0.5" + name + "0.5]):1" + name +
           "0.75],1:3" + name + "3])");
  Run("startvals tau=t v=t " + param.param + "=t;");
  ExpectConsistency();
  const Param& clock = *std::ranges::find(params, param.param, &Param::name);
  std::vector<KesFlt> lengths;
  // The sub-values are ordered by the index of the node, which for tips is their number less 1.
  // The values of the interior branches are not compared.
  for (const int tip : {1, 2, 3, 4, 5}) lengths.push_back(GetParamSubVals(clock, 0, 0)[tip - 1]);
  EXPECT_THAT(lengths, Pointwise(DoubleNear(1e-9), std::vector{3.0, 2.0, 1.5, 1.5, 3.0}));
}
// The names of the cases become part of the names of the tests, so they have to be unique and made
// of letters and digits.
INSTANTIATE_TEST_SUITE_P(Clocks, StartRelaxedClockTest,
                         testing::Values(ClockCase{"Tk02", "tk02", "TK02branchrates", ""},
                                         ClockCase{"Igr", "igr", "Igrbranchlens", ""},
                                         ClockCase{"Cpp", "cpp", "Cpp", ""}),
                         [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel

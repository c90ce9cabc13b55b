/*
 * Checks the start trees that a full set-up of the analysis produces: shared and separate branch
 * lengths, constraints, dates, fixed ages and trees of the user. Each test first changes the
 * global records, such as links, taxa or constraints, then calls SetUpWith and looks at the trees
 * of the chains or at the captured messages. Settings stay in place between two calls in one test,
 * and several tests build on that.
 */
#include "kestrel/model/start_topologies.hpp"

#include <functional>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "common/format.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/model/constraint_tests.hpp"
#include "kestrel/model/tree_consistency.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

// Six taxa, 1 to 6, and two divisions.
class StartTreesTest : public KestrelTest {
 protected:
  void SetUp() override {
    std::vector<std::string> rows;
    // The taxa are named by their numbers, so the trees in the tests can be read either way until
    // a taxon is deleted.
    for (int i = 1; i <= 6; ++i) rows.push_back(common::Format("%d ACGT", i));
    ASSERT_EQ(Execute(DataBlock(rows)), NO_ERROR) << printed;
    ASSERT_EQ(Execute("partition two = 2: 1-2, 3-4;\nset partition=two;\n"), NO_ERROR) << printed;
  }

  // Changes the settings of both divisions and sets up the analysis.
  Status SetUpWith(const std::function<void(ModelParams&)>& set) {
    // Adds to what earlier calls have set, so a second call needs to name only what differs.
    for (ModelParams& model : modelParams) set(model);
    // The set-up is called directly and not as a command, so its output has to be caught here for
    // the checks on printed.
    testing::internal::CaptureStdout();
    const Status status = SetUpAnalysis(settings.globalSeed);
    printed = testing::internal::GetCapturedStdout();
    return status;
  }

  void DefineTrees(const std::string& trees) {
    ASSERT_EQ(Execute("begin trees;\n" + trees + "end;\n"), NO_ERROR) << printed;
  }

  // Taxa are counted from 1.
  static int Constrain(ConstraintType type, const std::vector<int>& one,
                       const std::vector<int>& two = {}) {
    const auto set = [](const std::vector<int>& members) {
      // One word of bits is plenty for six taxa.
      BitSet bits(1);
      for (const int taxon : members) SetBit(taxon - 1, bits);
      return bits;
    };
    // Names count from c0, so the fourth constraint is 'c3'. These lists run in parallel, and each
    // must grow by one entry for a constraint.
    constraints.constraintNames.push_back("c" + std::to_string(constraints.constraintNames.size()));
    constraints.definedConstraintsType.push_back(type);
    constraints.definedConstraint.push_back(set(one));
    constraints.definedConstraintTwo.push_back(set(two));
    constraints.nodeCalibration.emplace_back();
    return constraints.numDefinedConstraints() - 1;
  }

  // Goes by way of the branch lengths, as divisions can share a topology and still have trees of
  // their own. Under parsimony this is the tree of the topology itself.
  static const BinaryTree& Tree(int division = 0, int chain = 0) {
    return GetTree(*modelSettings[division].brlensParam, chain, 0);
  }
};

// Switches on the constraints defined so far, so call Constrain before the set-up.
void UseConstraints(ModelParams& model) {
  model.topologyPr = "Constraints";
  model.activeConstraints.assign(constraints.numDefinedConstraints(), YES);
}
void UseClock(ModelParams& model) { model.brlensPr = "Clock"; }

TEST_F(StartTreesTest, DivisionsShareATopologyWithLengthsOfTheirOwn) {
  // Two different numbers unlink the branch lengths of the divisions, while the topology stays
  // linked.
  links.linkTable[PARAM_BRLENS] = {0, 1};
  ASSERT_EQ(SetUpWith([](ModelParams&) {}), NO_ERROR) << printed;
  const Param& topology = *modelSettings[0].topology;
  EXPECT_EQ(topology.paramId, kTopologyUniformMany);
  EXPECT_EQ(topology.subParams.size(), 2);
  EXPECT_EQ(CladesOf(Tree(0, 7)), CladesOf(Tree(1, 7)));
  EXPECT_NE(CladesOf(Tree(0, 0)), CladesOf(Tree(0, 1)));  // each chain draws its own
  // The first number is that of the tree and the second that of the chain, both counted from 1:
  // chain 7 becomes 8.
  EXPECT_EQ(Tree(0, 7).name, "mcmc.tree1_8");
  EXPECT_EQ(Tree(1, 7).name, "mcmc.tree2_8");
  // The tree was copied from that of division 0 but must not take over its divisions.
  EXPECT_EQ(Tree(1).divisions, std::vector{1});
  EXPECT_TRUE(IsTreeConsistent(*modelSettings[1].brlensParam, {7, 0}));

  // A clock ties the lengths to one set of node depths, so the unlinked lengths from above are
  // refused.
  EXPECT_EQ(SetUpWith(UseClock), ERROR);
  EXPECT_THAT(printed, HasSubstr("A clock tree cannot have more than one set of branch lengths\n"
                                 "   Those of partitions 1 and 2 are unlinked: link them"));
  // Linking the lengths again removes the first obstacle, so that the difference in ploidy is what
  // stops the set-up.
  links.linkTable[PARAM_BRLENS] = {0, 0};
  modelParams[1].ploidy = "Haploid";
  EXPECT_EQ(SetUpWith([](ModelParams& model) {
              UseClock(model);
              model.clockPrior = "Coalescence";
            }),
            ERROR);
  EXPECT_THAT(printed,
              HasSubstr("   Partitions 1 and 2 differ in 'lset ploidy': give both the same\n"
                        "   or give them trees of their own ('unlink topology=(all)')\n"));
}

// Its likelihood follows changes of the other division's tree.
TEST_F(StartTreesTest, DivisionUnderParsimonyUsesTheSharedTree) {
  modelParams[0].parsModel = "Yes";
  ASSERT_EQ(SetUpWith([](ModelParams&) {}), NO_ERROR) << printed;
  // A division under parsimony has no branch lengths and points to the topology instead.
  EXPECT_EQ(modelSettings[0].brlensParam, modelSettings[0].topology);
  EXPECT_EQ(&Tree(0), &Tree(1));
  // Division 1, which owns the branch lengths, comes first; division 0 has joined it.
  EXPECT_EQ(Tree().divisions, (std::vector{1, 0}));

  modelParams[1].parsModel = "Yes";
  ASSERT_EQ(SetUpWith([](ModelParams&) {}), NO_ERROR) << printed;
  EXPECT_EQ(numTrees(), 1);
  // With a single tree, the name drops the tree number.
  EXPECT_EQ(Tree().name, "mcmc.tree_1");
  // Six tips and the four interior nodes of an unrooted tree.
  EXPECT_EQ(Tree().allDownPass.size(), 10);
}

TEST_F(StartTreesTest, StartTopologiesObeyAllConstraints) {
  // Taxa 3 and 4 form a group, 2 and 3 share one without 5 and 6, and 5 and 6 alone must not form
  // one.
  Constrain(HARD_CONSTRAINT, {3, 4});
  Constrain(PARTIAL_CONSTRAINT, {2, 3}, {5, 6});
  Constrain(NEGATIVE_CONSTRAINT, {5, 6});
  Constrain(HARD_CONSTRAINT, {1});  // holds in every tree
  ASSERT_EQ(SetUpWith(UseConstraints), NO_ERROR) << printed;
  const std::string warning = "Constraint 'c3' refers to a single tip";
  EXPECT_THAT(printed, HasSubstr(warning));
  // The first and the last occurrence are the same, so the warning is given once and not for each
  // chain.
  EXPECT_EQ(printed.find(warning), printed.rfind(warning));
  for (int chain = 0; chain < 8; ++chain) {
    EXPECT_TRUE(DoesTreeSatisfyConstraints(Tree(0, chain)));
    EXPECT_TRUE(IsTreeConsistent(*modelSettings[0].brlensParam, {chain, 0}));
  }
  // Only the hard constraint on 3 and 4 locks a node. Partial and negative ones lock none, and the
  // one on a single tip is switched off.
  EXPECT_EQ(Tree().nLockedNodes, 1);
  EXPECT_EQ(Tree().constraintFlags, (std::vector<int>{YES, YES, YES, NO}));
}

// One taxon is no group, and neither are all others together.
TEST_F(StartTreesTest, NegativeConstraintsNeedAGroup) {
  taxa.taxaInfo[1].isDeleted = YES;
  Constrain(NEGATIVE_CONSTRAINT, {1, 2});
  // Without taxon 2, the first constraint shrinks to taxon 1 alone and this one to all but taxon
  // 1. Every unrooted tree has both splits, so forbidding them would leave no start tree.
  Constrain(NEGATIVE_CONSTRAINT, {3, 4, 5, 6});
  EXPECT_EQ(SetUpWith(UseConstraints), NO_ERROR) << printed;
}

// Without taxon 1, both constraints hold taxa 3 and 4.
TEST_F(StartTreesTest, ADateOutlivesItsConstraint) {
  taxa.taxaInfo[0].isDeleted = YES;
  Constrain(HARD_CONSTRAINT, {3, 4});
  Constrain(HARD_CONSTRAINT, {1, 3, 4});
  const auto setUp = [this] {
    return SetUpWith([](ModelParams& model) {
      UseConstraints(model);
      UseClock(model);
      model.nodeAgePr = "Calibrated";
    });
  };
  const auto fixed = [](KesFlt age) { return Calibration{.prior = CALIB_FIXED, .age = age}; };
  // Only the second constraint is dated, though both end up on the same node, which has to receive
  // the date all the same.
  constraints.nodeCalibration[1] = fixed(7.0);
  ASSERT_EQ(setUp(), NO_ERROR) << printed;
  const auto& nodes = Tree().intDownPass;
  EXPECT_EQ((*std::ranges::find(nodes, true, &TreeNode::isDated))->age, 7.0);
  // Now the node would need the ages 8 and 7 at once.
  constraints.nodeCalibration[0] = fixed(8.0);
  EXPECT_EQ(setUp(), ERROR);
  EXPECT_THAT(printed, HasSubstr("Constraints 'c0' and 'c1' have the same taxa"));
}

TEST_F(StartTreesTest, ConstraintsFollowDeletedTaxa) {
  taxa.taxaInfo[0].isDeleted = YES;
  Constrain(HARD_CONSTRAINT, {1, 3, 4});
  ASSERT_EQ(SetUpWith([](ModelParams& model) {
              UseConstraints(model);
              UseClock(model);
            }),
            NO_ERROR)
      << printed;
  // Bits count included taxa from the right: taxa 3 and 4 are the second and third of those left,
  // which gives 00110. The other side is the complement within five taxa, without stray bits
  // above.
  EXPECT_EQ(constraints.definedConstraintPruned[0][0], 0b00110U);
  EXPECT_EQ(constraints.definedConstraintTwoPruned[0][0], 0b11001U);
  EXPECT_THAT(CladesOf(Tree()), HasSubstr("(2,3)"));  // the numbers of included taxa
}

TEST_F(StartTreesTest, CalibrationsApplyToCalibratedNodeAgesOnly) {
  constraints = {};
  const int clade = Constrain(HARD_CONSTRAINT, {3, 4});
  constraints.nodeCalibration[clade] = {.prior = CALIB_FIXED, .age = 5.0};
  // A tip can be dated as well; this one is one time unit old.
  taxa.tipCalibration[0] = {.prior = CALIB_FIXED, .age = 1.0};
  const auto useClockRate = [](ModelParams& model) {
    UseConstraints(model);
    UseClock(model);
    model.clockRatePr = "Exponential";
    // The mean of this exponential distribution is 1 / 10, and the clock rate starts there.
    model.clockRateExp = 10.0;
  };
  // Returns the age of the node locked by a constraint, -1 if that node has no date and 0 if there
  // is no such node, so the three cases can't be confused.
  const auto ageOf = [](int constraint) {
    for (const TreeNode* node : Tree().intDownPass) {
      if (node->lockId == constraint) return node->isDated ? node->age : -1.0;
    }
    return 0.0;
  };
  ASSERT_EQ(SetUpWith(useClockRate), NO_ERROR) << printed;
  // The clade is locked but the dates are ignored as long as nodeAgePr is not calibrated.
  EXPECT_EQ(ageOf(clade), -1.0);
  EXPECT_FALSE(Tree().nodes[0].isDated);
  // Constraints, clock and rate are still set from the call before.
  ASSERT_EQ(SetUpWith([](ModelParams& model) { model.nodeAgePr = "Calibrated"; }), NO_ERROR);
  EXPECT_EQ(ageOf(clade), 5.0);
  // Depth is age times clock rate: 1.0 * 0.1.
  EXPECT_NEAR(Tree().nodes[0].nodeDepth, 0.1, 1e-12);  // one time unit
  EXPECT_TRUE(IsTreeConsistent(*modelSettings[0].brlensParam, {0, 0}));
}

TEST_F(StartTreesTest, FixedTreeAgeHoldsWithoutCalibrations) {
  ASSERT_EQ(SetUpWith([](ModelParams& model) {
              UseClock(model);
              model.clockVarPr = "TK02";
              model.treeAgePr = "Fixed";
              model.treeAgeFix = 2.0;
            }),
            NO_ERROR)
      << printed;
  // Nothing is dated, so the age is used directly as the depth of the root.
  EXPECT_EQ(Tree().root->left->nodeDepth, 2.0);
  EXPECT_TRUE(IsTreeConsistent(*modelSettings[0].brlensParam, {0, 0}));  // the relaxed clock too
}

struct FixedTreeCase {
  std::string name, topology, lengths;
  bool isClock;
  std::string refusal;  // empty when the trees fit
};
// Each case defines two trees, one for the topology and one for the lengths, and expects either a
// fit or a message.
class FixedTreesTest : public StartTreesTest, public testing::WithParamInterface<FixedTreeCase> {};

TEST_P(FixedTreesTest, TakeTopologyAndLengths) {
  // Trees are numbered in the order of their definition: a is 0 and b is 1, as used for the
  // topology and the lengths below.
  DefineTrees("tree a = " + GetParam().topology + ";\ntree b = " + GetParam().lengths + ";\n");
  const Status status = SetUpWith([](ModelParams& model) {
    model.topologyPr = "Fixed";
    model.topologyFix = 0;
    // Fixed lengths of a clock tree are asked for by the clock prior, those of other trees by
    // brlensPr itself.
    model.brlensPr = GetParam().isClock ? "Clock" : "Fixed";
    model.clockPrior = "Fixed";
    model.brlensFix = 1;
  });
  if (!GetParam().refusal.empty()) {
    EXPECT_EQ(status, ERROR);
    EXPECT_THAT(printed, HasSubstr(GetParam().refusal));
    return;
  }
  ASSERT_EQ(status, NO_ERROR) << printed;
  // Both fitting cases add up to 12: 2 + 3 + 3 + 3 + 1 without a clock, and 2 + 2 + 1 + 3 + 3 + 1
  // with one.
  EXPECT_NEAR(TreeLen(Tree()), 12.0, 1e-12);
  // An unrooted tree is written as seen from taxon 1, which is therefore missing from the text.
  EXPECT_EQ(CladesOf(Tree()), GetParam().isClock ? "((1,2),((3,4),(5,6)))" : "(2,((3,4),(5,6)))");
  EXPECT_TRUE(Tree().userBrlens);
}

// In the case Clock each tip is 3 away from the root, for example 2 + 1 for taxon 1 and 1 + 1 + 1
// for taxon 3. NoClock shortens the branch of taxon 2, which ends at 2. OtherTopology pairs 3 with
// 5 and 4 with 6, so its lengths fit no branches of the first tree.
INSTANTIATE_TEST_SUITE_P(
    Trees, FixedTreesTest,
    testing::Values(FixedTreeCase{"Same", "(1,2,((3,4),(5,6)))",
                                  "(1:2,2:3,((3:1,4:1):1,(5:1,6:1):1):1)", NO, ""},
                    FixedTreeCase{"OtherTopology", "(1,2,((3,4),(5,6)))",
                                  "(1:1,2:1,((3:1,5:1):1,(4:1,6:1):1):1)", NO,
                                  "Problem setting fixed branch lengths"},
                    FixedTreeCase{"NoLengths", "(1,2,((3,4),(5,6)))", "(1,2,((3,4),(5,6)))", NO,
                                  "Problem setting fixed branch lengths"},
                    FixedTreeCase{
                        "Rooted", "((1,2),((3,4),(5,6)))", "((1,2),((3,4),(5,6)))", NO,
                        "The user tree a is rooted, while expected model tree is not rooted.\n"},
                    FixedTreeCase{"Clock", "((1,2),((3,4),(5,6)))",
                                  "((1:2,2:2):1,((3:1,4:1):1,(5:1,6:1):1):1)", YES, ""},
                    FixedTreeCase{"NoClock", "((1,2),((3,4),(5,6)))",
                                  "((1:2,2:1):1,((3:1,4:1):1,(5:1,6:1):1):1)", YES,
                                  "Fixed branch lengths do not satisfy clock"}),
    [](const auto& test) { return test.param.name; });

TEST_F(StartTreesTest, FixedTopologyLosesDeletedTaxa) {
  DefineTrees("tree a = (1,2,((3,4),(5,6)));\n");
  taxa.taxaInfo[2].isDeleted = YES;
  ASSERT_EQ(SetUpWith([](ModelParams& model) {
              model.topologyPr = "Fixed";
              model.topologyFix = 0;
            }),
            NO_ERROR)
      << printed;
  // Without taxon 3 its parent node disappears, and 4 joins the group of 5 and 6 directly. Clades
  // use the numbers of included taxa, so 4, 5 and 6 become 3, 4 and 5, while the label below keeps
  // the original name.
  EXPECT_EQ(CladesOf(Tree()), "(2,(3,(4,5)))");
  EXPECT_EQ(Tree().nodes[2].label, "4");
}

}  // namespace
}  // namespace kestrel

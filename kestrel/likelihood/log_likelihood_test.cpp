/*
 * Compares LogLike with the Textbook values for the same model, tree and sites, and checks that
 * tries can be accepted, rejected and repeated without disturbing other values. A case fills in a
 * model, installs a tree and sites, sets up the engines and touches all partitions before the
 * first LogLike. A try goes from Begin over an edit and FlagChanges to LogLike. Where another one
 * follows, it ends with a pair of calls that belong together: Accept with AcceptLikelihoods, or
 * Reject with ResetFlips.
 */
#include "kestrel/likelihood/log_likelihood.hpp"

#include <algorithm>

#include <gmock/gmock.h>

#include "kestrel/likelihood/testing/engine_test.hpp"
#include "kestrel/model/chain_copies.hpp"

namespace kestrel {
namespace {

class ModelLikelihoodTest : public EngineTest, public testing::WithParamInterface<ModelCase> {};

TEST_P(ModelLikelihoodTest, AgreesWithTheTextbookBeforeAndAfterChanges) {
  for (const bool isRooted : {NO, YES}) {
    SCOPED_TRACE(isRooted ? "rooted" : "unrooted");
    const TextbookModel model = GetParam().setUp();
    const std::vector<SitePattern> sites = SetUp(13, 29, isRooted);
    const KesFlt start = LogLike(State(), 0);
    AcceptLikelihoods();
    EXPECT_NEAR(start, Textbook(model, sites), 1e-6 * std::abs(start));

    ChainCopies copies(kSlot);
    // With 13 taxa, nodes 0 and 3 are tips, 14 and 20 interior nodes, so both kinds of branches
    // get changed.
    for (const int node : {0, 3, 14, 20}) {
      copies.Begin();
      copies.Now().Edit(*Info().brlensParam).nodes[node].length = 0.5;
      copies.FlagChanges();
      const KesFlt changed = LogLike(State(), 0);
      // Compared before Reject, while the tree that Textbook reads still has the changed branch.
      ASSERT_NEAR(changed, Textbook(model, sites), 1e-6 * std::abs(changed)) << node;
      copies.Reject();
      ResetFlips();
    }
    TouchAllPartitions();
    // Exact equality: the rejected tries must have left nothing behind, and a full computation
    // repeats the same arithmetic.
    EXPECT_EQ(LogLike(State(), 0), start);
  }
}

INSTANTIATE_TEST_SUITE_P(Models, ModelLikelihoodTest, testing::ValuesIn(EngineTest::AllModels()),
                         [](const auto& test) { return test.param.name; });

// Values far below the smallest single number, on long branches and on short ones.
TEST_F(EngineTest, RescalesOnLargeTrees) {
  for (const auto setUp : {GtrWithGamma, AminoAcidsWithGamma}) {
    const TextbookModel model = setUp();
    const std::vector<SitePattern> sites = SetUp(500, 9);
    const KesFlt lnL = LogLike(State(), 0);
    // An average below -300 for each of the 9 sites means likelihoods under about 1e-130, while
    // the smallest normal single number is about 1e-38.
    EXPECT_LT(lnL, -9 * 300.0);
    EXPECT_NEAR(lnL, Textbook(model, sites), 1e-6 * std::abs(lnL));
  }
}

// Neighbours that contradict each other on the shortest branches.
TEST_F(EngineTest, ContradictionsOnShortBranchesStayPossible) {
  const TextbookModel model = GtrWithGamma();
  UseTree(
      "(((1:1e-8,2:1e-8):1e-8,(3:1e-8,4:1e-8):1e-8):1e-8,((5:1e-8,6:1e-8):1e-8,7:1e-8):1e-8,"
      "8:1e-8)");
  // A change on a branch of 1e-8 costs roughly ln 1e-8 = -18.4. The first site needs six changes
  // and the second three, so the sum falls well below -100.
  const std::vector<SitePattern> sites = {{1, 2, 4, 8, 1, 2, 4, 8}, {1, 1, 2, 2, 4, 4, 4, 8}};
  UseSites(sites);
  ASSERT_EQ(SetUpLikelihoods(), NO_ERROR);
  TouchAllPartitions();
  const KesFlt lnL = LogLike(State(), 0);
  EXPECT_LT(lnL, -100.0);
  EXPECT_NEAR(lnL, Textbook(model, sites), 1e-5 * std::abs(lnL));
}

// Too many for the small tables of the nucleotide kernels.
TEST_F(EngineTest, TipsCanShowEverySetOfNucleotides) {
  const TextbookModel model = GtrWithGamma();
  UseTree("((1:0.1,2:0.1):0.2,3:0.1,4:0.3)");
  std::vector<SitePattern> sites;
  // Tips 1 and 3 run through all 15 non-empty sets in opposite directions: set 3 stands beside 13.
  // That is more than a table of eight codes can hold.
  for (StateSet set = 1; set < 16; ++set) sites.push_back({set, 1, 16 - set, 8});
  UseSites(sites);
  ASSERT_EQ(SetUpLikelihoods(), NO_ERROR);
  TouchAllPartitions();
  const KesFlt lnL = LogLike(State(), 0);
  EXPECT_NEAR(lnL, Textbook(model, sites), 1e-6 * std::abs(lnL));
}

TEST_F(EngineTest, RecomputesWhatAParameterChanges) {
  HkyWithInvariableSites();
  const std::vector<SitePattern> sites = SetUp(8, 20);
  LogLike(State(), 0);
  AcceptLikelihoods();
  ChainCopies copies(kSlot);
  copies.Begin();
  copies.Now().Change(*Info().pInvar).values[0] = 0.6;
  copies.FlagChanges();
  const KesFlt lnL = LogLike(State(), 0);
  // The textbook model is built anew with 0.6, to match the value changed in this try.
  EXPECT_NEAR(lnL, Textbook(Hky(0.6), sites), 1e-6 * std::abs(lnL));
}

TEST_F(EngineTest, FollowsRearrangedTrees) {
  const TextbookModel model = GtrWithGamma();
  UseTree("((1:0.1,2:0.1):0.2,(3:0.3,(4:0.1,5:0.2):0.1):0.1,6:0.2)");
  const std::vector<SitePattern> sites = RandomSites(20, random_);
  UseSites(sites);
  ASSERT_EQ(SetUpLikelihoods(), NO_ERROR);
  TouchAllPartitions();
  const KesFlt start = LogLike(State(), 0);
  AcceptLikelihoods();
  ChainCopies copies(kSlot);
  // Exchanges tip 1 with the pair of 4 and 5, then makes another tip the root.
  copies.Begin();
  BinaryTree& tree = copies.Now().Edit(*Info().brlensParam);
  TreeNode* const tip = &tree.nodes[0];
  TreeNode* const pair = tree.nodes[3].anc;
  // Exchanges the two child pointers, whichever side each hangs on. Both are found through anc, so
  // the anc pointers can be exchanged only afterwards.
  std::swap(*(tip->anc->left == tip ? &tip->anc->left : &tip->anc->right),
            *(pair->anc->left == pair ? &pair->anc->left : &pair->anc->right));
  std::swap(tip->anc, pair->anc);
  // The order of traversal still follows the old shape and has to be rebuilt before anything walks
  // the tree.
  GetDownPass(tree);
  copies.FlagChanges();
  KesFlt lnL = LogLike(State(), 0);
  EXPECT_NEAR(lnL, Textbook(model, sites), 1e-6 * std::abs(lnL));
  // Makes sure the exchange matters; otherwise stale values could pass the comparison above.
  EXPECT_GT(std::abs(lnL - start), 0.1);
  copies.Accept();
  AcceptLikelihoods();

  copies.Begin();
  ASSERT_EQ(MoveCalculationRoot(copies.Now().Edit(*Info().brlensParam), 2), NO_ERROR);
  copies.FlagChanges();
  // The model is reversible, so the place of the root doesn't change the likelihood beyond
  // rounding.
  EXPECT_NEAR(LogLike(State(), 0), lnL, 1e-6 * std::abs(lnL));
}

// A failed decomposition flips nothing: the way back leads to the values before it.
TEST_F(EngineTest, RejectsAStateWithoutEigenSystem) {
  GtrWithGamma();
  SetUp(8, 20);
  const KesFlt start = LogLike(State(), 0);
  AcceptLikelihoods();
  ChainCopies copies(kSlot);
  copies.Begin();
  // A rate that isn't a number makes the decomposition fail.
  copies.Now().Change(*Info().revMat).values[0] = std::nan("");
  copies.FlagChanges();
  EXPECT_EQ(LogLike(State(), 0), kNoLikelihood);
  copies.Reject();
  ResetFlips();
  // An ordinary try after the failed one shows that the engine still computes, and undoing it must
  // lead to the start again.
  copies.Begin();
  copies.Now().Edit(*Info().brlensParam).nodes[0].length = 0.3;
  copies.FlagChanges();
  EXPECT_NE(LogLike(State(), 0), start);
  copies.Reject();
  ResetFlips();
  EXPECT_EQ(LogLike(State(), 0), start);
}

TEST_F(EngineTest, OnlyInvariableSitesCountWhenThereAreNoOthers) {
  HkyWithInvariableSites();
  // With every site invariable, the variable part contributes nothing.
  GetParamVals(*Info().pInvar, kSlot, 1)[0] = 1.0;
  UseTree("(1:0.1,2:0.1,3:0.1)");
  UseSites({{1, 1, 15}, {4, 5, 4}});
  ASSERT_EQ(SetUpLikelihoods(), NO_ERROR);
  TouchAllPartitions();
  // The tips of the first site share only A (1 & 1 & 15 = 1) with frequency 0.1, those of the
  // second only G (4 & 5 & 4 = 4) with 0.3. The second site counts twice.
  EXPECT_NEAR(LogLike(State(), 0), 1.0 * std::log(0.1) + 2.0 * std::log(0.3), 1e-9);
}

TEST_F(EngineTest, ImpossibleSiteGivesAWarningAndNoLikelihood) {
  F81();
  GetParamSubVals(*Info().stateFreq, kSlot, 1)[0] = 0.0;  // no A
  UseTree("(1:0.1,2:0.1,3:0.1)");
  // The second site shows A in all tips, which has likelihood 0 once A has no frequency; the
  // warning therefore names char 2.
  UseSites({{2, 2, 2}, {1, 1, 1}});
  ASSERT_EQ(SetUpLikelihoods(), NO_ERROR);
  TouchAllPartitions();
  testing::internal::CaptureStdout();
  EXPECT_EQ(LogLike(State(), 0), kNoLikelihood);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   WARNING: In LIKE_EPSILON - for division 1 char 2 has like = "
            "0.000000000000000000000000000000\n");
  testing::internal::CaptureStdout();
  TouchAllPartitions();
  EXPECT_EQ(LogLike(State(), 0), kNoLikelihood);
  // The second evaluation fails in the same way, but the warning isn't printed again.
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
}

TEST_F(EngineTest, RestrictionSitesAreConditionedOnTheirCoding) {
  Info().numDummyChars = 2;
  Info().numDivChars = 7;
  const TextbookModel model = RestrictionSites();
  UseTree("((1:0.1,2:0.1):0.2,3:0.1,4:0.3)");
  const std::vector<SitePattern> sites = {{1, 1, 1, 1}, {2, 2, 2, 2}, {1, 2, 1, 3}, {2, 1, 1, 2}};
  UseSites(sites);
  ASSERT_EQ(SetUpLikelihoods(), NO_ERROR);
  TouchAllPartitions();
  TextbookPruning pruning(model, 2);
  // The first two patterns are the constant ones, which this coding can't observe. What remains of
  // 1 is the chance of a variable character, by which each of the 7 characters is divided.
  const KesFlt observed = 1.0 - std::exp(pruning.LnLikelihood(Tree(), sites[0])) -
                          std::exp(pruning.LnLikelihood(Tree(), sites[1]));
  EXPECT_NEAR(LogLike(State(), 0), Textbook(model, sites) - 7.0 * std::log(observed), 1e-5);
}

// What one chain tries and gives up leaves the other's likelihoods as they were.
TEST_F(EngineTest, ChainsShareTheirSpares) {
  GtrWithGamma();
  SetUp(12, 20);
  // Both copies of chain 0 take the parameter values of kSlot, so that the chains start out equal.
  for (int copy = 0; copy < 2; ++copy) {
    std::ranges::copy(chainStates.paramValues.Row(kSlot, 1),
                      chainStates.paramValues.Row(0, copy).begin());
  }
  std::array<ChainCopies, 2> chains = {ChainCopies(0), ChainCopies(1)};
  std::array<KesFlt, 2> lnL{};
  for (int chain = 0; chain < 2; ++chain) {
    lnL[chain] = LogLike(CurrentState(chain), 0);
    AcceptLikelihoods();
  }
  EXPECT_EQ(lnL[0], lnL[1]);
  for (int i = 0; i < 40; ++i) {
    // Chain 0 gets 14 of the 40 tries and chain 1 the other 26. Even tries are accepted and odd
    // ones rejected, so each chain meets both outcomes in between those of the other.
    const int chain = i % 3 == 0 ? 0 : 1;
    ChainCopies& copies = chains[chain];
    copies.Begin();
    // An unrooted tree of 12 taxa has 22 nodes. Lengths grow from 0.01 to 0.4, so no two tries set
    // the same one.
    copies.Now().Edit(*Info().brlensParam).nodes[random_() % 22].length = 0.01 * (1 + i);
    copies.FlagChanges();
    const KesFlt tried = LogLike(copies.Now(), 0);
    if (i % 2 == 0) {
      copies.Accept();
      AcceptLikelihoods();
      lnL[chain] = tried;
    } else {
      copies.Reject();
      ResetFlips();
    }
  }
  TouchAllPartitions();
  for (int chain = 0; chain < 2; ++chain) {
    // A full computation must give exactly the value last accepted in each chain.
    EXPECT_EQ(LogLike(CurrentState(chain), 0), lnL[chain]);
    AcceptLikelihoods();
  }
}

TEST_F(EngineTest, ChainsTakeTheWeightsOfTheirPosition) {
  F81();
  chainParams.numChains = 2;
  chainParams.weightScheme = {20.0, 20.0, 1.0};
  SetUp(8, 20);
  const KesFlt heated = LogLike(State(), 1);
  AcceptLikelihoods();
  // Nothing is flagged from here on, so the calls below show that a change of weights alone is
  // noticed.
  for (ModelInfo& info : modelSettings) info.touched = info.allTouched = info.cijkTouched = NO;
  const KesFlt cold = LogLikeWithWeights(State(), 0);
  EXPECT_NE(cold, heated);
  EXPECT_EQ(LogLikeWithWeights(State(), 1), heated);
  EXPECT_EQ(LogLike(State(), 1), heated);
  EXPECT_EQ(LogLike(State(), 0), cold);
}

TEST_F(EngineTest, PriorRunsLeaveTheDataOut) {
  F81();
  SetUp(8, 20);
  chainParams.runWithData = NO;
  EXPECT_EQ(LogLike(State(), 0), 0.0);
}

}  // namespace
}  // namespace kestrel

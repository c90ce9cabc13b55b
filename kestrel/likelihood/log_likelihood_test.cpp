#include "kestrel/likelihood/log_likelihood.hpp"

#include <algorithm>
#include <numeric>

#include <gmock/gmock.h>

#include "kestrel/likelihood/run_preparation.hpp"
#include "kestrel/likelihood/testing/likelihood_test.hpp"
#include "kestrel/model/amino_acid_matrices.hpp"
#include "kestrel/model/chain_state.hpp"
#include "kestrel/model/genetic_codes.hpp"

namespace kestrel {
namespace {

const Frequencies kPi = {0.1, 0.2, 0.3, 0.4};
const std::vector<KesFlt> kGamma = {0.1, 0.4, 1.0, 2.5};  // category rates

// Gives the division a model, and its textbook form.
struct ModelCase {
  std::string name;
  TextbookModel (*setUp)();
};

class EngineTest : public LikelihoodTest {
 public:
  static ModelInfo& Info() { return modelSettings[0]; }

  static void UseStates(int dataType, int observable, int all) {
    Info().dataType = dataType;
    Info().numStates = observable;
    Info().numModelStates = all;
    modelParams[0].nStates = observable;
    UseSystems(1);
  }
  static void UseSystems(int count) {
    Info().numCijkParts = count;
    Info().cijkSpaceSize = count * CijkSize(Info().numModelStates);
  }
  static void UseGamma() {
    Info().numGammaCats = 4;
    AddParam(PARAM_SHAPE, {0.5}, kGamma);
  }
  static TextbookModel WithGamma(const DoubleMatrix& rates, const Frequencies& pi) {
    TextbookModel model = {{}, Frequencies(4, 0.25), pi};
    for (const KesFlt rate : kGamma) model.rates.push_back(Times(rates, rate));
    return model;
  }

  static TextbookModel F81() {
    UseStates(DNA, 4, 4);
    AddParam(PARAM_STATEFREQ, {}, kPi);
    return {{Rates(kPi, [](int, int) { return 1.0; })}, {1.0}, kPi};
  }

  static TextbookModel HkyWithInvariableSites() {
    UseStates(RNA, 4, 4);
    Info().nst = 2;
    AddParam(PARAM_STATEFREQ, {}, kPi);
    AddParam(PARAM_TRATIO, {3.5});
    AddParam(PARAM_PINVAR, {0.2});
    return Hky(0.2);
  }
  static TextbookModel Hky(KesFlt invariable) {
    const DoubleMatrix hky = Rates(kPi, [](int i, int j) { return TransitionOr(3.5, i, j); });
    return {{Times(hky, 1.0 / (1.0 - invariable))}, {1.0}, kPi, invariable};
  }

  static TextbookModel GtrWithGamma() {
    UseStates(DNA, 4, 4);
    Info().nst = 6;
    AddParam(PARAM_STATEFREQ, {}, kPi);
    AddParam(PARAM_REVMAT, kRevMat);
    UseGamma();
    return WithGamma(Rates(kPi, RevMat), kPi);
  }

  static TextbookModel CovarionNucleotides() {
    UseStates(DNA, 4, 8);
    Info().nst = 6;
    AddParam(PARAM_STATEFREQ, {}, kPi);
    AddParam(PARAM_REVMAT, kRevMat);
    AddParam(PARAM_SWITCHRATES, {0.5, 1.5});  // on for a quarter of the time
    UseGamma();
    UseSystems(4);
    TextbookModel model = {{}, Frequencies(4, 0.25), {}};
    for (const KesFlt rate : kGamma) {
      model.rates.push_back(Covarion(Rates(kPi, RevMat), rate, 0.5, 1.5));
    }
    for (const KesFlt share : {0.25, 0.75}) {
      for (const KesFlt freq : kPi) model.pi.push_back(share * freq);
    }
    return model;
  }

  static TextbookModel Doublets() {
    UseStates(DNA, 16, 16);
    Info().nucModelId = NUCMODEL_DOUBLET;
    Info().colsPerChar = 2;
    Info().nst = 6;
    const Frequencies pi = Ascending(16);
    AddParam(PARAM_STATEFREQ, {}, pi);
    AddParam(PARAM_REVMAT, kRevMat);
    return {{Times(DoubletRates(pi), 2.0)}, {1.0}, pi};
  }

  // Frequencies proportional to 1, 2, ...
  static Frequencies Ascending(int states) {
    Frequencies pi(states);
    std::iota(pi.begin(), pi.end(), 1.0);
    for (KesFlt& freq : pi) freq *= 2.0 / (states * (states + 1.0));
    return pi;
  }

  static Frequencies UseCodons() {
    modelParams[0].geneticCode = "Universal";
    SetCode(0);
    UseStates(DNA, 61, 61);
    Info().nucModelId = NUCMODEL_CODON;
    Info().colsPerChar = 3;
    Info().nst = 2;
    AddParam(PARAM_TRATIO, {3.5});
    const Frequencies pi = Ascending(61);
    AddParam(PARAM_STATEFREQ, {}, pi);
    return pi;
  }

  static TextbookModel Codons() {
    const Frequencies pi = UseCodons();
    AddParam(PARAM_OMEGA, {0.3});
    const DoubleMatrix rates = CodonRates(pi, 0.3);
    return {{Times(rates, 3.0 / MeanRate(rates, pi))}, {1.0}, pi};
  }

  static TextbookModel CodonsWithThreeOmegas() {
    const Frequencies pi = UseCodons();
    const std::vector<KesFlt> omegas = {0.1, 1.0, 4.0};
    AddParam(PARAM_OMEGA, omegas, {0.5, 0.3, 0.2, 1.0, 1.0, 1.0});
    Info().numOmegaCats = 3;
    UseSystems(3);
    TextbookModel model = {{}, {0.5, 0.3, 0.2}, pi};
    KesFlt mean = 0.0;
    for (int i = 0; i < 3; ++i) {
      model.rates.push_back(CodonRates(pi, omegas[i]));
      mean += model.shares[i] * MeanRate(model.rates[i], pi);
    }
    for (DoubleMatrix& rates : model.rates) rates = Times(rates, 3.0 / mean);
    return model;
  }

  static TextbookModel AminoAcidsWithGamma() {
    UseStates(PROTEIN, 20, 20);
    Info().aaModelId = AAMODEL_WAG;
    const AaRates& wag = GetAaRates(AAMODEL_WAG);
    const Frequencies pi(wag.pi.begin(), wag.pi.end());
    AddParam(PARAM_STATEFREQ, {}, pi);
    UseGamma();
    DoubleMatrix rates(20);
    std::ranges::copy(wag.rates, rates.Elements().begin());
    return WithGamma(rates, pi);
  }

  static TextbookModel RestrictionSites() {
    UseStates(RESTRICTION, 2, 2);
    AddParam(PARAM_STATEFREQ, {}, {0.3, 0.7});
    UseGamma();
    return WithGamma(Rates({0.3, 0.7}, [](int, int) { return 1.0; }), {0.3, 0.7});
  }

 protected:
  // A division with random data on a random tree, ready for the first evaluation.
  std::vector<SitePattern> SetUp(int tips, int sites, bool isRooted = NO) {
    UseTree(RandomTree(tips, isRooted, random_));
    const std::vector<SitePattern> patterns = RandomSites(sites, random_);
    UseSites(patterns);
    EXPECT_EQ(SetUpLikelihoods(), NO_ERROR);
    TouchAllPartitions();
    return patterns;
  }

  std::mt19937 random_{1};
};

class ModelLikelihoodTest : public EngineTest, public testing::WithParamInterface<ModelCase> {};

TEST_P(ModelLikelihoodTest, AgreesWithTheTextbookBeforeAndAfterChanges) {
  for (const bool isRooted : {NO, YES}) {
    SCOPED_TRACE(isRooted ? "rooted" : "unrooted");
    divisionEngines.clear();
    compressedData = {};
    const TextbookModel model = GetParam().setUp();
    const std::vector<SitePattern> sites = SetUp(13, 29, isRooted);
    const KesFlt start = LogLike(kChain);
    AcceptLikelihoods(kChain);
    EXPECT_NEAR(start, Textbook(model, sites), 1e-6 * std::abs(start));

    ChainCopies copies(kChain);
    for (const int node : {0, 3, 14, 20}) {
      copies.Begin();
      copies.Now().Edit(*Info().brlensParam).nodes[node].length = 0.5;
      copies.FlagChanges();
      const KesFlt changed = LogLike(kChain);
      ASSERT_NEAR(changed, Textbook(model, sites), 1e-6 * std::abs(changed)) << node;
      copies.Reject();
      ResetFlips(kChain);
    }
    TouchAllPartitions();
    EXPECT_EQ(LogLike(kChain), start);
  }
}

INSTANTIATE_TEST_SUITE_P(
    Models, ModelLikelihoodTest,
    testing::Values(ModelCase{"F81", EngineTest::F81},
                    ModelCase{"HkyWithInvariableSites", EngineTest::HkyWithInvariableSites},
                    ModelCase{"GtrWithGamma", EngineTest::GtrWithGamma},
                    ModelCase{"CovarionNucleotides", EngineTest::CovarionNucleotides},
                    ModelCase{"Doublets", EngineTest::Doublets},
                    ModelCase{"Codons", EngineTest::Codons},
                    ModelCase{"CodonsWithThreeOmegas", EngineTest::CodonsWithThreeOmegas},
                    ModelCase{"AminoAcidsWithGamma", EngineTest::AminoAcidsWithGamma},
                    ModelCase{"RestrictionSites", EngineTest::RestrictionSites}),
    [](const auto& test) { return test.param.name; });

// Values far below the smallest single number, on long branches and on short ones.
TEST_F(EngineTest, RescalesOnLargeTrees) {
  for (const auto setUp : {GtrWithGamma, AminoAcidsWithGamma}) {
    compressedData = {};
    divisionEngines.clear();
    const TextbookModel model = setUp();
    const std::vector<SitePattern> sites = SetUp(500, 9);
    const KesFlt lnL = LogLike(kChain);
    EXPECT_LT(lnL, -9 * 300.0);
    EXPECT_NEAR(lnL, Textbook(model, sites), 1e-6 * std::abs(lnL));
  }
}

// Too many for the small tables of the nucleotide kernels.
TEST_F(EngineTest, TipsCanShowEverySetOfNucleotides) {
  const TextbookModel model = GtrWithGamma();
  UseTree("((1:0.1,2:0.1):0.2,3:0.1,4:0.3)");
  std::vector<SitePattern> sites;
  for (StateSet set = 1; set < 16; ++set) sites.push_back({set, 1, 16 - set, 8});
  UseSites(sites);
  ASSERT_EQ(SetUpLikelihoods(), NO_ERROR);
  TouchAllPartitions();
  const KesFlt lnL = LogLike(kChain);
  EXPECT_NEAR(lnL, Textbook(model, sites), 1e-6 * std::abs(lnL));
}

TEST_F(EngineTest, RecomputesWhatAParameterChanges) {
  HkyWithInvariableSites();
  const std::vector<SitePattern> sites = SetUp(8, 20);
  LogLike(kChain);
  AcceptLikelihoods(kChain);
  ChainCopies copies(kChain);
  copies.Begin();
  copies.Now().Change(*Info().pInvar).values[0] = 0.6;
  copies.FlagChanges();
  const KesFlt lnL = LogLike(kChain);
  EXPECT_NEAR(lnL, Textbook(Hky(0.6), sites), 1e-6 * std::abs(lnL));
}

TEST_F(EngineTest, FollowsRearrangedTrees) {
  const TextbookModel model = GtrWithGamma();
  UseTree("((1:0.1,2:0.1):0.2,(3:0.3,(4:0.1,5:0.2):0.1):0.1,6:0.2)");
  const std::vector<SitePattern> sites = RandomSites(20, random_);
  UseSites(sites);
  ASSERT_EQ(SetUpLikelihoods(), NO_ERROR);
  TouchAllPartitions();
  const KesFlt start = LogLike(kChain);
  AcceptLikelihoods(kChain);
  ChainCopies copies(kChain);
  // Exchanges tip 1 with the pair of 4 and 5, then makes another tip the root.
  copies.Begin();
  BinaryTree& tree = copies.Now().Edit(*Info().brlensParam);
  TreeNode* const tip = &tree.nodes[0];
  TreeNode* const pair = tree.nodes[3].anc;
  std::swap(*(tip->anc->left == tip ? &tip->anc->left : &tip->anc->right),
            *(pair->anc->left == pair ? &pair->anc->left : &pair->anc->right));
  std::swap(tip->anc, pair->anc);
  GetDownPass(tree);
  copies.FlagChanges();
  KesFlt lnL = LogLike(kChain);
  EXPECT_NEAR(lnL, Textbook(model, sites), 1e-6 * std::abs(lnL));
  EXPECT_GT(std::abs(lnL - start), 0.1);
  copies.Accept();
  AcceptLikelihoods(kChain);

  copies.Begin();
  ASSERT_EQ(MoveCalculationRoot(copies.Now().Edit(*Info().brlensParam), 2), NO_ERROR);
  copies.FlagChanges();
  EXPECT_NEAR(LogLike(kChain), lnL, 1e-6 * std::abs(lnL));
}

// A failed decomposition flips nothing: the way back leads to the values before it.
TEST_F(EngineTest, RejectsAStateWithoutEigenSystem) {
  GtrWithGamma();
  SetUp(8, 20);
  const KesFlt start = LogLike(kChain);
  AcceptLikelihoods(kChain);
  ChainCopies copies(kChain);
  copies.Begin();
  copies.Now().Change(*Info().revMat).values[0] = std::nan("");
  copies.FlagChanges();
  EXPECT_EQ(LogLike(kChain), kNoLikelihood);
  copies.Reject();
  ResetFlips(kChain);
  copies.Begin();
  copies.Now().Edit(*Info().brlensParam).nodes[0].length = 0.3;
  copies.FlagChanges();
  EXPECT_NE(LogLike(kChain), start);
  copies.Reject();
  ResetFlips(kChain);
  EXPECT_EQ(LogLike(kChain), start);
}

TEST_F(EngineTest, OnlyInvariableSitesCountWhenThereAreNoOthers) {
  HkyWithInvariableSites();
  GetParamVals(*Info().pInvar, kChain, 1)[0] = 1.0;
  UseTree("(1:0.1,2:0.1,3:0.1)");
  UseSites({{1, 1, 15}, {4, 5, 4}});
  ASSERT_EQ(SetUpLikelihoods(), NO_ERROR);
  TouchAllPartitions();
  EXPECT_NEAR(LogLike(kChain), 1.0 * std::log(0.1) + 2.0 * std::log(0.3), 1e-9);
}

TEST_F(EngineTest, ImpossibleSiteGivesAWarningAndNoLikelihood) {
  F81();
  GetParamSubVals(*Info().stateFreq, kChain, 1)[0] = 0.0;  // no A
  UseTree("(1:0.1,2:0.1,3:0.1)");
  UseSites({{2, 2, 2}, {1, 1, 1}});
  ASSERT_EQ(SetUpLikelihoods(), NO_ERROR);
  TouchAllPartitions();
  testing::internal::CaptureStdout();
  EXPECT_EQ(LogLike(kChain), kNoLikelihood);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   WARNING: In LIKE_EPSILON - for division 1 char 2 has like = "
            "0.000000000000000000000000000000\n");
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
  const KesFlt observed = 1.0 - std::exp(pruning.LnLikelihood(Tree(), sites[0])) -
                          std::exp(pruning.LnLikelihood(Tree(), sites[1]));
  EXPECT_NEAR(LogLike(kChain), Textbook(model, sites) - 7.0 * std::log(observed), 1e-5);
}

TEST_F(EngineTest, PriorRunsLeaveTheDataOut) {
  F81();
  SetUp(8, 20);
  chainParams.runWithData = NO;
  EXPECT_EQ(LogLike(kChain), 0.0);
}

}  // namespace
}  // namespace kestrel

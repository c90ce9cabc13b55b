/*
 * Compares fits with each other instead of with stored values: the same model from distant
 * starting points, or a model with one that it contains and that must not fit better. Each case
 * builds an analysis, sets what is free, makes a tree and reads c_lnL after Round_Optimize. Where
 * opt_topo is turned off, that goes through the fit from contained models. Small alignments and
 * given trees make likelihoods with several peaks, on which a plain climb could end too low.
 */
#include "sorrel/search/parameter_optimisation.hpp"

#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/models/model_setup.hpp"
#include "sorrel/search/nni_search.hpp"
#include "sorrel/testing/simulated_data.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {
namespace {

struct ModelChoice {
  Model_Code code;
  bool pinvar;
  bool freqs;
};
class RoundOptimizeTest : public testing::TestWithParam<ModelChoice> {};

// Wherever lengths and parameters begin, they end at the same log-likelihood.
TEST_P(RoundOptimizeTest, EndsAtTheSamePlaceFromAnywhere) {
  const auto [code, pinvar, freqs] = GetParam();
  const Alphabet_Code alphabet = AlphabetOf(code);
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 7, .sites = 400, .alphabet = alphabet}), code,
                                   4, pinvar ? 0.2 : 0.0);
  Subst_Model& model = *analysis.options->model;
  model.optim.opt_pinvar = pinvar;
  model.optim.opt_freqs = freqs;
  const auto tree = RandomTreeFor(analysis);
  Simu_Loop(*tree);  // a wrong tree may have several optima
  const double lnL = tree->c_lnL;
  // A copy, since the fits below change the model itself.
  const Subst_Model optimum = model;

  // The factor 0.05 starts from lengths of 0.005, kappa 0.15, alpha 0.05 and a share of 0.01, and
  // 5 from 0.5, 15, 5 and 0.4. Fitted frequencies are not set back, so the second start takes them
  // from the first fit.
  for (const double factor : {0.05, 5.0}) {
    for (Phylo_Edge& edge : tree->edges) edge.len = 0.1 * factor;
    if (model.optim.opt_kappa) model.kappa = 3.0 * factor;
    model.alpha = factor;
    if (pinvar) model.pinvar = factor > 1.0 ? 0.4 : 0.01;
    if (model.optim.opt_rates) model.gtr_rates_unscaled = {factor, 1.0, 1.0, 1.0, 1.0, 1.0};
    Round_Optimize(*tree, 100);
    // The log-likelihoods must agree closely, the parameters within 5 or 10 per cent, as the
    // likelihood is flat around its peak.
    EXPECT_NEAR(tree->c_lnL, lnL, 0.05) << factor;
    // Invariable sites can stand in for slow ones.
    if (!pinvar) {
      EXPECT_NEAR(model.alpha, optimum.alpha, 0.1 * optimum.alpha) << factor;
    }
    if (model.optim.opt_kappa) {
      EXPECT_NEAR(model.kappa, optimum.kappa, 0.05 * optimum.kappa) << factor;
    }
  }
}
// HKY85 comes with and without invariable sites to cover the joint fit of alpha and their share as
// well as that of alpha alone; F81 adds fitted frequencies and LG an amino acid alphabet.
INSTANTIATE_TEST_SUITE_P(
    Models, RoundOptimizeTest,
    testing::Values(ModelChoice{kHKY85, false, false}, ModelChoice{kHKY85, true, false},
                    ModelChoice{kF81, false, true}, ModelChoice{kTN93, false, false},
                    ModelChoice{kGTR, false, false}, ModelChoice{kLG, false, false}));

// With lengths that stay, the invariable sites must not stretch the tree.
TEST(RoundOptimizeTest, KeepsFixedLengthsOverAllSites) {
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 7, .sites = 400}), kHKY85, 4, 0.2);
  Optim_Settings& optim = analysis.options->model->optim;
  optim.opt_pinvar = true;
  optim.opt_bl = optim.opt_topo = false;
  const auto tree = RandomTreeFor(analysis);
  // Lengths are stored per variable site, so the factor 1 - pinvar gives the length over all
  // sites. A stored 0.1 at a share of 0.2 is 0.08 over all; at a share of 0.5 it would have to be
  // stored as 0.16.
  const double length = tree->edges[4].len * (1.0 - 0.2);
  const double before = Return_Lk(*tree);
  Round_Optimize(*tree, 100);
  EXPECT_GT(tree->c_lnL, before + 1.0);
  // The share must have moved, or the next check would hold without any rescaling.
  EXPECT_NE(tree->model->pinvar, 0.2);
  EXPECT_NEAR(tree->edges[4].len * (1.0 - tree->model->pinvar), length, 1e-12);
}

// Without any transition the ratio goes down to 0.
TEST(RoundOptimizeTest, LetsTheRatioFallAsFarAsItHelps) {
  const std::vector<Seq_Record> sequences{{"a", "AACCGGTTAACCGGTTAACCGGTT", {}},
                                          {"b", "CACCGGTTAAACGGTTAACCTGTT", {}},
                                          {"c", "AACCGTTTAACCGGTGAACCGGTT", {}},
                                          {"d", "AAACGGTTAACCGGTTATCCGGGT", {}}};
  // A ratio of 0 asks for kappa to be fitted; a positive one is held fixed.
  const auto lnLWith = [&](double fixedRatio) {
    Analysis analysis = MakeAnalysis(sequences, kHKY85, 1);
    Subst_Model& model = *analysis.options->model;
    model.optim.opt_topo = false;
    model.optim.opt_kappa = fixedRatio == 0.0;
    if (fixedRatio > 0.0) model.kappa = fixedRatio;
    const auto tree = TreeFor(analysis, "(a:0.1,b:0.1,(c:0.1,d:0.1):0.1)");
    Round_Optimize(*tree, 100);
    return tree->c_lnL;
  };
  // 0.001 lies below the 0.1 from which the parameter pass searches kappa, so the fit may not stop
  // there if less is better.
  EXPECT_GT(lnLWith(0.0), lnLWith(1e-3) - 1e-3);
}

// Such lengths reach their upper bound while shares of invariable sites are tried.
TEST(RoundOptimizeTest, ContinuesVeryLongLengthsWithInvariableSites) {
  const std::vector<Seq_Record> sequences{{"a", "TSVFRHFSREQS", {}},
                                          {"b", "TSEFEVFEFPES", {}},
                                          {"c", "TSEFEVFEFPES", {}},
                                          {"d", "TSFFRHFRFPQS", {}},
                                          {"e", "TSFFRHFFRERS", {}}};
  // A share of 0 leaves invariable sites out; a positive one is where their fit starts.
  const auto lnLWith = [&](double pinvar) {
    Analysis analysis = MakeAnalysis(sequences, kMtMam, 4, pinvar);
    Subst_Model& model = *analysis.options->model;
    model.optim.opt_topo = false;
    model.optim.opt_freqs = true;
    model.optim.opt_pinvar = pinvar > 0.0;
    Init_Model(*analysis.data, model);
    const auto tree =
        TreeFor(analysis, "(c:0.015,(a:0.057,b:0.049):0.004,(e:0.308,d:0.166):0.085)");
    Br_Len_Not_Involving_Invar(*tree);
    Round_Optimize(*tree, 100);
    return tree->c_lnL;
  };
  // The model without invariable sites is the one with a share of 0, so its fit sets the floor;
  // 0.01 allows for where the fits stop.
  EXPECT_GT(lnLWith(0.2), lnLWith(0.0) - 0.01);
}

// Slow sites do nearly as well, so that nothing leads from them to the better share.
TEST(RoundOptimizeTest, FindsInvariableSitesBesideSlowOnes) {
  const std::vector<Seq_Record> sequences{
      {"a", "SQVMVCNFFISHHSRGTTCTREDEQSCGVGNQEGKNWRWCQKTHKHPKR", {}},
      {"b", "TQVMVCEFFIHHHSRGTTYTREDEQSCGVGNQQMKPWRWHQKTHYRPKR", {}},
      {"c", "SQIMVCHFFIEHHSRGTTYTREDEQCCGVGNQQMKMWRWQQKTHGHPKR", {}},
      {"d", "SQHMVCSFFIYHHSRGTTWTREDEQACSVGNQQEKSWRWPQKTHHDPKR", {}}};
  // Both fits start from a share of 0.5, and one of them keeps it. That value is open to the other
  // as well, so freeing the share must not cost anything.
  const auto lnLWith = [&](bool fitsPinvar) {
    Analysis analysis = MakeAnalysis(sequences, kLG, 4, 0.5);
    Subst_Model& model = *analysis.options->model;
    model.optim.opt_topo = false;
    model.optim.opt_pinvar = fitsPinvar;
    const auto tree = TreeFor(analysis, "(d:0.6,c:0.2,(b:0.05,a:0.7):0.1)");
    Br_Len_Not_Involving_Invar(*tree);
    Round_Optimize(*tree, 100);
    return tree->c_lnL;
  };
  EXPECT_GT(lnLWith(true), lnLWith(false) - 0.01);
}

// `rates` has one character for each exchange rate, and equal characters share a rate: in "010220"
// the first, third and sixth are one, and so are the fourth and fifth.
struct MergedRates {
  std::string name;
  std::vector<Seq_Record> sequences;
  std::string tree;
  int rateClasses;
  bool fitsLengths;
  std::string rates;
};
class MergedRatesTest : public testing::TestWithParam<MergedRates> {
 protected:
  static double LnLWith(const std::string& rates) {
    const MergedRates& test = GetParam();
    Analysis analysis = MakeAnalysis(test.sequences, kCustom, test.rateClasses);
    Subst_Model& model = *analysis.options->model;
    model.optim.opt_topo = false;
    model.optim.opt_bl = test.fitsLengths;
    model.custom_string = rates;
    Init_Model(*analysis.data, model);
    const auto tree = TreeFor(analysis, test.tree);
    Round_Optimize(*tree, 100);
    return tree->c_lnL;
  }
};

// On so few sites there are many peaks, and six free rates could lead to a lower one than two.
TEST_P(MergedRatesTest, FitNoBetterThanSix) {
  // "012345" leaves all six rates apart, so it can take the values of any merged pattern.
  EXPECT_GT(LnLWith("012345"), LnLWith(GetParam().rates) - 0.01);
}
// The last case holds lengths of 2, so that the rates alone must make up for them.
INSTANTIATE_TEST_SUITE_P(
    Models, MergedRatesTest,
    testing::Values(MergedRates{"Plain",
                                {{"a", "GTAGAAAGGGAC", {}},
                                 {"b", "GTAGAAAGGAAG", {}},
                                 {"c", "GTAGAAAAAGAG", {}},
                                 {"d", "GTAGAAAGGGAT", {}},
                                 {"e", "GTAGAAAGGGAG", {}},
                                 {"f", "GTAGAAAGGGAG", {}}},
                                "(a:0.1,b:0.1,((c:0.1,f:0.1):0.1,(d:0.1,e:0.1):0.1):0.1)",
                                1,
                                true,
                                "010220"},
                    MergedRates{"Gamma",
                                {{"a", "AAACCTTTATTATT", {}},
                                 {"b", "AAACCTTTATTCTT", {}},
                                 {"c", "AAACCTTTATTTTA", {}},
                                 {"d", "AAACCTTTATTATT", {}},
                                 {"e", "TAACCTTTATTATT", {}}},
                                "(a:0.1,b:0.1,(c:0.1,(d:0.1,e:0.1):0.1):0.1)",
                                4,
                                true,
                                "012122"},
                    MergedRates{"GammaWithLengthsFarTooLong",
                                {{"a", "GCGTGAGAGAGAGG", {}},
                                 {"b", "GCGTGAGAGATACG", {}},
                                 {"c", "GCGTGAGGGAGAGG", {}},
                                 {"d", "GCGTGAGAGGGAGG", {}}},
                                "(a:2,b:2,(c:2,d:2):2)",
                                4,
                                false,
                                "010222"}),
    [](const auto& test) { return test.param.name; });

struct Fit {
  Model_Code code;
  int rateClasses;
  double pinvar;  // where the search for it starts
};
struct ContainedModel {
  std::string name;
  Simulation data;
  std::string tree;
  bool fitsLengths;
  Fit model, contained;
};
class ContainedModelTest : public testing::TestWithParam<ContainedModel> {
 protected:
  // Both calls simulate with the same settings and seed, so that the two models meet the same
  // alignment.
  static double LnLOf(const Fit& fit) {
    const ContainedModel& test = GetParam();
    Analysis analysis = MakeAnalysis(Simulate(test.data), fit.code, fit.rateClasses, fit.pinvar);
    Optim_Settings& optim = analysis.options->model->optim;
    optim.opt_pinvar = fit.pinvar > 0.0;
    optim.opt_topo = false;
    optim.opt_bl = test.fitsLengths;
    const auto tree = TreeFor(analysis, test.tree);
    Br_Len_Not_Involving_Invar(*tree);
    Round_Optimize(*tree, 100);
    return tree->c_lnL;
  }
};

TEST_P(ContainedModelTest, FitsNoBetter) {
  EXPECT_GT(LnLOf(GetParam().model), LnLOf(GetParam().contained) - 0.01);
}
// GTR contains TN93, whose transitions have two rates and whose transversions share one; here
// lengths of 0.4 are held although the data were simulated with a length of 0.02. Four gamma
// classes approach a single one as alpha grows, so the second pair is contained as a limit.
INSTANTIATE_TEST_SUITE_P(
    Models, ContainedModelTest,
    testing::Values(
        ContainedModel{"TwoRatiosInSixRates",
                       {.taxa = 4, .sites = 100, .length = 0.02, .seed = 4},
                       "(taxon0:0.4,taxon1:0.4,(taxon2:0.4,taxon3:0.4):0.4)",
                       false,
                       {kGTR, 1, 0.0},
                       {kTN93, 1, 0.0}},
        ContainedModel{
            "InvariableSitesInGammaWithThem",
            {.taxa = 5, .sites = 100, .length = 0.02, .seed = 3},
            "(taxon0:0.02,taxon1:0.02,(taxon2:0.02,(taxon3:0.02,taxon4:0.02):0.02):0.02)",
            true,
            {kHKY85, 4, 0.2},
            {kHKY85, 1, 0.2}}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace sorrel

/*
 * Compares the likelihood of simulated alignments with that of a plain textbook computation, for
 * many models, pattern counts and ambiguous characters. Other tests hold the code against itself:
 * the value must be the same at each edge of a large tree, after a long series of random changes
 * no kept vector may be out of date, and graft scores must agree with the whole tree. The last
 * ones check the split into rate classes and the unconstrained value.
 */
#include "sorrel/likelihood/tree_likelihood.hpp"

#include <algorithm>
#include <cmath>

#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"
#include "sorrel/base/random.hpp"
#include "sorrel/likelihood/graft_score.hpp"
#include "sorrel/testing/simulated_data.hpp"
#include "sorrel/testing/textbook.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {
namespace {

class ModelLikelihoodTest : public testing::TestWithParam<Model_Code> {};

TEST_P(ModelLikelihoodTest, IsThatOfATextbook) {
  const Alphabet_Code alphabet = AlphabetOf(GetParam());
  const auto sequences = Simulate({.taxa = 6, .sites = 9, .alphabet = alphabet, .gaps = 0.05});
  for (const int classes : {1, 4}) {
    for (const double pinvar : {0.0, 0.3}) {
      Analysis analysis = MakeAnalysis(sequences, GetParam(), classes, pinvar);
      // Only the models with free rates read these values. They are all different, so that two
      // exchanged rates would show in the result.
      analysis.options->model->gtr_rates_unscaled = {1.5, 4.0, 0.7, 1.1, 5.0, 0.9};
      const auto tree = RandomTreeFor(analysis);
      Lk(*tree);
      EXPECT_NEAR(tree->c_lnL, TextbookLikelihood(*tree), 1e-8) << classes << ' ' << pinvar;
    }
  }
}
INSTANTIATE_TEST_SUITE_P(Codes, ModelLikelihoodTest,
                         testing::Values(kJC69, kK80, kF81, kHKY85, kF84, kTN93, kGTR, kCustom,
                                         kWAG, kDayhoff, kJTT, kBlosum62, kMtREV, kRtREV, kCpREV,
                                         kDCMut, kVT, kMtMam, kMtArt, kHIVw, kHIVb, kLG));

TEST(TreeLikelihoodTest, IsRightForAnyNumberOfPatterns) {
  // Besides the smallest counts there is 129, one more than a power of two, which leaves a
  // remainder in any loop that takes patterns in blocks of 2, 4 or 8.
  for (const int sites : {1, 2, 3, 4, 129}) {
    for (const Model_Code code : {kGTR, kLG}) {
      const Alphabet_Code alphabet = code == kLG ? kAminoAcids : kNucleotides;
      Analysis analysis = MakeAnalysis(
          Simulate({.taxa = 4, .sites = sites, .alphabet = alphabet, .length = 3.0}), code);
      const auto tree = RandomTreeFor(analysis);
      EXPECT_NEAR(Return_Lk(*tree), TextbookLikelihood(*tree), 1e-8) << sites;
    }
  }
}

TEST(TreeLikelihoodTest, TakesAmbiguousNucleotides) {
  // The fourth column has an X in two of its four sequences, the others mix full bases with partly
  // ambiguous ones.
  Analysis analysis = MakeAnalysis(
      {{"a", "ARYXTKW", {}}, {"b", "AGCXTVB", {}}, {"c", "CRTTMSD", {}}, {"d", "AATTGHX", {}}},
      kHKY85);
  const auto tree = TreeFor(analysis, "((a:0.1,b:0.2):0.1,c:0.2,d:0.3)");
  EXPECT_NEAR(Return_Lk(*tree), TextbookLikelihood(*tree), 1e-9);
}

// So many tips that the vectors leave the range of a double unless they are scaled.
TEST(TreeLikelihoodTest, IsTheSameAtEveryEdgeOfALargeTree) {
  for (const double pinvar : {0.0, 0.2}) {
    Analysis analysis =
        MakeAnalysis(Simulate({.taxa = 900, .sites = 12, .length = 0.8}), kHKY85, 4, pinvar);
    const auto tree = RandomTreeFor(analysis);
    Lk(*tree, kBothSides);
    const double lnL = tree->c_lnL;
    // The mean for each of the 12 sites is below -700. The logarithm of the smallest normal double
    // is about -708, so plain products would be at the end of the range.
    EXPECT_LT(lnL, -12 * 700);
    // The likelihood of a reversible model doesn't depend on the edge at which the two sides meet.
    // The pass above had to compute both sides for this.
    for (Phylo_Edge& edge : tree->edges) {
      ASSERT_NEAR(Lk_At_Given_Edge(&edge, *tree), lnL, 1e-7) << edge.num;
    }
  }
}

// Vectors are kept as long as nothing behind them changes. After any change the values must be
// those of a tree that has never been evaluated.
TEST(TreeLikelihoodTest, FollowsEveryChange) {
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 9, .sites = 60}), kHKY85, 4, 0.2);
  const auto tree = RandomTreeFor(analysis);
  Subst_Model& model = *analysis.options->model;
  for (int change = 0; change < 200; ++change) {
    // A tree of 9 taxa has 2 * 9 - 3 = 15 edges.
    Phylo_Edge& edge = tree->edges[RandomIndex(15)];
    switch (RandomIndex(5)) {
      case 0:
        model.kappa = 1.0 + 5.0 * Uni();
        break;
      case 1:
        model.alpha = 0.2 + Uni();
        break;
      case 2:
        model.pinvar = 0.5 * Uni();
        break;
      case 3:
        edge.len = Uni();
        break;
      default:
        // An edge that ends in a tip has no subtrees to exchange there, so this round changes
        // nothing and isn't evaluated.
        if (edge.rght->is_tip) continue;
        Swap(edge.left->v[edge.left_dirs[0]], edge.left, edge.rght, edge.rght->v[edge.rght_dirs[1]],
             *tree);
    }
    // Passes over one side leave the other sides as they were, so later passes meet vectors of
    // different ages.
    Lk(*tree, RandomIndex(2) == 0 ? kBothSides : kOneSide);
    ASSERT_NEAR(tree->c_lnL, TextbookLikelihood(*tree), 1e-8) << change;
  }
}

TEST(TreeLikelihoodTest, RefusesASideThatThePassLeftOut) {
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 5, .sites = 20}));
  const auto tree = RandomTreeFor(analysis);
  Lk(*tree, kBothSides);
  // The first pass has filled both sides, and this change makes them out of date. The next pass
  // renews one side only, so the evaluation at an inner edge has to stop the run rather than use
  // an old vector.
  tree->model->kappa *= 2.0;
  Lk(*tree);
  const auto inner =
      std::ranges::find_if(tree->edges, [](const Phylo_Edge& edge) { return !edge.rght->is_tip; });
  EXPECT_THROW(Lk_At_Given_Edge(&*inner, *tree), RunEnd);
}

TEST(GraftScoreTest, IsTheLikelihoodOfTheTree) {
  for (const double pinvar : {0.0, 0.2}) {
    for (const Model_Code code : {kHKY85, kLG}) {
      const Alphabet_Code alphabet = code == kLG ? kAminoAcids : kNucleotides;
      Analysis analysis =
          MakeAnalysis(Simulate({.taxa = 30, .sites = 50, .alphabet = alphabet, .length = 0.9}),
                       code, 4, pinvar);
      const auto tree = RandomTreeFor(analysis);
      const double lnL = Return_Lk(*tree, kBothSides);
      // With 30 taxa the nodes from 30 to 57 are the 28 inner ones. The remainder by 3 varies the
      // direction that is taken at each.
      for (int node = 30; node < 58; ++node) {
        EXPECT_NEAR(GraftScore(&tree->nodes[node], node % 3, *tree).Evaluate(), lnL, 1e-8);
      }
    }
  }
}

TEST(TreeLikelihoodTest, SplitsIntoRateClasses) {
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 5, .sites = 30}), kGTR, 3);
  const auto tree = RandomTreeFor(analysis);
  Lk(*tree);
  FillSiteLkPerClass(*tree);
  for (int pattern = 0; pattern < tree->n_patterns; ++pattern) {
    double sum = 0.0;
    // Each of the three classes has the probability 1/3, so the mean of the class likelihoods is
    // that of the pattern.
    for (int c = 0; c < 3; ++c) sum += std::exp(tree->site_lk_per_class[c][pattern]) / 3.0;
    EXPECT_NEAR(std::log(sum), tree->log_site_lk[pattern], 1e-10);
  }
}

TEST(TreeLikelihoodTest, HasItsLimitInTheUnconstrainedOne) {
  Analysis analysis = MakeAnalysis({{"a", "AAC", {}}, {"b", "AAC", {}}, {"c", "AAG", {}}});
  const auto tree = TreeFor(analysis, "(a,b,c)");
  Unconstraint_Lk(*tree);
  // The column AAA occurs in two of three sites and CCG in one, so their probabilities are 2/3 and
  // 1/3.
  EXPECT_NEAR(tree->unconstrained_lnL, 2.0 * std::log(2.0 / 3.0) + std::log(1.0 / 3.0), 1e-12);
}

}  // namespace
}  // namespace sorrel

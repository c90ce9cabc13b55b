/*
 * Runs the tree searches on simulated alignments and checks what they leave behind: the reported
 * score against the slow textbook one, the agreement of several random starts, the drop in
 * parsimony, and that merely trying moves changes nothing. Each test builds an Analysis first and
 * then its trees. The trees hold plain pointers to the model, data and options inside the
 * Analysis, so it must outlive them.
 */
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "sorrel/likelihood/parsimony.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/dead_ends.hpp"
#include "sorrel/search/nni_evaluation.hpp"
#include "sorrel/search/nni_search.hpp"
#include "sorrel/search/spr_candidates.hpp"
#include "sorrel/search/spr_search.hpp"
#include "sorrel/testing/simulated_data.hpp"
#include "sorrel/testing/textbook.hpp"
#include "sorrel/trees/newick_writer.hpp"

namespace sorrel {
namespace {

std::unique_ptr<Phylo_Tree> RandomStart(Analysis& analysis) {
  std::unique_ptr<Phylo_Tree> tree = RandomTreeFor(analysis);
  Make_Spr_List(*tree);
  return tree;
}

// Alignments of a few short sequences with gaps, some of them identical. The likelihood that a
// search reports must be that of the tree that it leaves.
TEST(TreeSearchTest, SurvivesSmallAlignments) {
  using Search = void (*)(Phylo_Tree&);
  for (int taxa = 3; taxa <= 15; ++taxa) {
    for (const Search search : {Simu_Loop, Speed_Spr_Loop}) {
      // The remainders mix the settings. Taxa 4, 8 and 12 are proteins, multiples of 3 have very
      // short edges, even numbers have one rate class, and multiples of 5 have invariable sites.
      // So 12 is a protein set of nearly equal sequences with one class.
      const bool protein = taxa % 4 == 0;
      auto sequences = Simulate({.taxa = taxa,
                                 .sites = 25,
                                 .alphabet = protein ? kAminoAcids : kNucleotides,
                                 .length = taxa % 3 == 0 ? 0.01 : 0.3,
                                 .gaps = 0.15,
                                 .seed = taxa});
      // The last taxon copies the first, gaps included, so each alignment has at least one pair
      // without any difference.
      sequences[taxa - 1].state = sequences[0].state;
      Analysis analysis = MakeAnalysis(sequences, protein ? kLG : kHKY85, taxa % 2 == 0 ? 1 : 4,
                                       taxa % 5 == 0 ? 0.2 : 0.0);
      const auto tree = RandomStart(analysis);
      const double before = Return_Lk(*tree);
      search(*tree);
      EXPECT_GE(tree->c_lnL, before);
      // The textbook code shares no partial vectors with the search, so a stale vector or length
      // shows up as a difference here.
      EXPECT_NEAR(tree->c_lnL, TextbookLikelihood(*tree), 1e-6) << taxa;
    }
  }
}

TEST(TreeSearchTest, FindsTheSameTreeFromAnyRandomOne) {
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 14, .sites = 600}));
  double best = 0.0;
  for (int start = 0; start < 3; ++start) {
    const auto tree = RandomStart(analysis);
    Speed_Spr_Loop(*tree);
    // The first start sets the reference and passes trivially; only the two later starts test
    // anything.
    if (start == 0) best = tree->c_lnL;
    EXPECT_NEAR(tree->c_lnL, best, 0.01);
  }
}

// A few short sequences have many trees that no single move improves.
TEST(TreeSearchTest, LeavesDeadEndsOfSmallData) {
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 10, .sites = 40, .length = 0.3, .seed = 18}));
  std::vector<double> ends;
  for (int start = 0; start < 3; ++start) {
    const auto tree = RandomStart(analysis);
    Speed_Spr_Loop(*tree);
    LeaveDeadEnds(*tree);
    EXPECT_NEAR(tree->c_lnL, TextbookLikelihood(*tree), 1e-6);
    ends.push_back(tree->c_lnL);
  }
  EXPECT_NEAR(ends[1], ends[0], 0.01);
  EXPECT_NEAR(ends[2], ends[0], 0.01);
}

TEST(TreeSearchTest, LowersParsimony) {
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 20, .sites = 300}));
  const auto tree = RandomStart(analysis);
  const int before = Pars(*tree);
  Spr_Pars(*tree);
  const int after = tree->c_pars;
  // This is integer arithmetic: a start of 401 steps gives 1203 / 4 = 300, so the search must
  // reach 299 or fewer.
  EXPECT_LT(after, before * 3 / 4);
  EXPECT_EQ(Pars(*tree), after);
}

// Trying moves must leave the tree, its lengths and all its vectors as they were.
TEST(TreeSearchTest, ChangesNothingWhileItLooksAround) {
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 10, .sites = 80}), kHKY85, 4, 0.2);
  const auto tree = RandomStart(analysis);
  Pars(*tree, kBothSides);
  const double lnL = Return_Lk(*tree, kBothSides);
  const std::string text = Write_Tree(*tree);
  for (Phylo_Edge& edge : tree->edges) {
    if (!edge.rght->is_tip) NNI(*tree, &edge);
    for (const SprCriterion ranking : {kParsimony, kLikelihood}) {
      // Emptied for each ranking, so that candidates of the previous one don't mix with the new
      // ones.
      Reset_Spr_List(*tree);
      Test_All_Spr_Targets(&edge, edge.left, {ranking}, *tree);
    }
    ASSERT_EQ(Write_Tree(*tree), text);
    for (Phylo_Edge& other : tree->edges) {
      // The sums are added up in another order at each edge, hence a tolerance; text and parsimony
      // are compared exactly.
      ASSERT_NEAR(Lk_At_Given_Edge(&other, *tree), lnL, 1e-8);
      ASSERT_EQ(Pars_At_Given_Edge(&other, *tree), Pars_At_Given_Edge(&edge, *tree));
    }
    // Puts the reference back, so that the next edge starts from the same score whatever the
    // evaluations stored.
    tree->c_lnL = lnL;
  }
}

TEST(TreeSearchTest, RefusesATreeWithSupports) {
  Analysis analysis = MakeAnalysis(Simulate({.taxa = 5, .sites = 40}));
  const auto tree = RandomStart(analysis);
  // The flag alone must make both searches throw; no supports are computed here.
  tree->topo_locked = true;
  EXPECT_THROW(Simu_Loop(*tree), std::exception);
  EXPECT_THROW(Speed_Spr_Loop(*tree), std::exception);
}

}  // namespace
}  // namespace sorrel

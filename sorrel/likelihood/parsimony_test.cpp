/*
 * Tests both kinds of parsimony, first on four taxa with a single column, where the score can be
 * worked out by hand, and then on larger random trees, where the score must not depend on the edge
 * at which it is read.
 */
#include "sorrel/likelihood/parsimony.hpp"

#include <string>

#include <gtest/gtest.h>

#include "sorrel/testing/simulated_data.hpp"

namespace sorrel {
namespace {

// Character i of `column` belongs to taxon i, so "AACC" puts the change on the inner edge of
// ((a,b),c,d).
struct QuartetCase {
  std::string name;
  Model_Code model;
  std::string column;
  int sets, steps;  // the scores of both kinds of parsimony
};
class QuartetTest : public testing::TestWithParam<QuartetCase> {};

TEST_P(QuartetTest, NeedsTheFewestChanges) {
  std::vector<Seq_Record> sequences;
  for (int taxon = 0; taxon < 4; ++taxon) {
    sequences.push_back(
        {std::string(1, static_cast<char>('a' + taxon)), {GetParam().column[taxon]}, {}});
  }
  Analysis analysis = MakeAnalysis(sequences, GetParam().model);
  EXPECT_EQ(Pars(*TreeFor(analysis, "((a,b),c,d)")), GetParam().sets);
  // The tree is built anew after the switch, since the cost arrays are made only when it is on.
  analysis.options->model->optim.g_pars = true;
  EXPECT_EQ(Pars(*TreeFor(analysis, "((a,b),c,d)")), GetParam().steps);
}
// R stands for A or G and X for any base, so neither needs a change here. In the step table N to K
// costs 1 and A to R costs 3, while the sets count one change for both.
INSTANTIATE_TEST_SUITE_P(Columns, QuartetTest,
                         testing::Values(QuartetCase{"Constant", kHKY85, "AAAA", 0, 0},
                                         QuartetCase{"Transversion", kHKY85, "AACC", 1, 2},
                                         QuartetCase{"Transition", kHKY85, "AAGG", 1, 1},
                                         QuartetCase{"Ambiguous", kHKY85, "RRAA", 0, 0},
                                         QuartetCase{"Gap", kHKY85, "XCXC", 0, 0},
                                         QuartetCase{"CheapAminoAcids", kLG, "NNKK", 1, 1},
                                         QuartetCase{"DearAminoAcids", kLG, "AARR", 1, 3}),
                         [](const auto& test) { return test.param.name; });

TEST(ParsimonyTest, IsTheSameAtEveryEdge) {
  for (const bool stepMatrix : {false, true}) {
    Analysis analysis = MakeAnalysis(Simulate({.taxa = 12, .sites = 100, .gaps = 0.1}));
    analysis.options->model->optim.g_pars = stepMatrix;
    const auto tree = RandomTreeFor(analysis);
    // The loop reads both sides of all edges, so the pre-order walk is needed too.
    const int score = Pars(*tree, kBothSides);
    // Rules out a trivial pass in which all scores are zero.
    EXPECT_GT(score, 50);
    for (Phylo_Edge& edge : tree->edges) EXPECT_EQ(Pars_At_Given_Edge(&edge, *tree), score);
  }
}

}  // namespace
}  // namespace sorrel

/*
 * Checks the length search against a plain scan of lengths, on simulated data with a random tree,
 * for two nucleotide models and a protein model. SetUp scores the tree on both sides, so that a
 * test can take up an edge without a walk to it first.
 */
#include "sorrel/search/edge_lengths.hpp"

#include <gtest/gtest.h>

#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/testing/simulated_data.hpp"

namespace sorrel {
namespace {

struct LengthCase {
  Model_Code code;
  double pinvar;
};
class EdgeLengthTest : public testing::TestWithParam<LengthCase> {
 protected:
  void SetUp() override {
    const bool protein = GetParam().code > kLastNucleotideModel;
    analysis = MakeAnalysis(Simulate({.taxa = 8,
                                      .sites = 150,
                                      .alphabet = protein ? kAminoAcids : kNucleotides,
                                      .gaps = 0.1}),
                            GetParam().code, 4, GetParam().pinvar);
    tree = RandomTreeFor(analysis);
    Lk(*tree, kBothSides);
  }
  double LnLAt(double length, Phylo_Edge& edge) {
    edge.len = length;
    return Lk_At_Given_Edge(&edge, *tree);
  }
  Analysis analysis;
  std::unique_ptr<Phylo_Tree> tree;
};

// The tree is random, so some edges want to be very short and others very long.
TEST_P(EdgeLengthTest, IsBestFromWhereverTheSearchStarts) {
  for (Phylo_Edge& edge : tree->edges) {
    double best = kUnsetLnL;
    // Factors of 1.2 cover these twelve powers of ten in about 150 lengths.
    for (double length = 1e-10; length < 100.0; length *= 1.2) {
      best = std::max(best, LnLAt(length, edge));
    }
    for (const double start : {1e-10, 1e-3, 0.3, 20.0, 100.0}) {
      const double lnL = Br_Len_Brent(100.0, start, 1e-10, 1e-4, &edge, *tree, 500, false);
      EXPECT_GT(lnL, best - 1e-3) << edge.num << ' ' << start << ' ' << edge.len;
      // The returned value must belong to the length left in the edge, not to the last one tried.
      EXPECT_NEAR(lnL, LnLAt(edge.len, edge), 1e-9);
    }
  }
}

TEST_P(EdgeLengthTest, StopsWhenItIsTold) {
  Phylo_Edge& edge = tree->edges[0];
  const double start = LnLAt(50.0, edge);
  // With one length allowed the loop is never entered, so the start must come back exactly.
  Br_Len_Brent(100.0, 50.0, 1e-10, 1e-4, &edge, *tree, 1, false);
  EXPECT_EQ(edge.len, 50.0);
  const double quick = Br_Len_Brent(100.0, 50.0, 1e-10, 1e-4, &edge, *tree, 500, true);
  EXPECT_GT(quick, start + 1e-4);
  // This search begins where the quick one ended and keeps the best length it scores, so it can't
  // end lower.
  EXPECT_GE(Br_Len_Brent(100.0, edge.len, 1e-10, 1e-4, &edge, *tree, 500, false), quick);
}

TEST_P(EdgeLengthTest, GrowsOverAWholeTree) {
  const double before = tree->c_lnL;
  Optimize_Br_Len_Serie(&tree->nodes[0], tree->nodes[0].v[0], tree->nodes[0].b[0], *tree);
  const double after = tree->c_lnL;
  EXPECT_GT(after, before + 1.0);
  // A full rescoring must agree with the value carried along the walk, which fails if a side was
  // left out of date.
  EXPECT_NEAR(Return_Lk(*tree), after, 1e-7);
}
INSTANTIATE_TEST_SUITE_P(Models, EdgeLengthTest,
                         testing::Values(LengthCase{kHKY85, 0.0}, LengthCase{kGTR, 0.3},
                                         LengthCase{kLG, 0.0}));

}  // namespace
}  // namespace sorrel

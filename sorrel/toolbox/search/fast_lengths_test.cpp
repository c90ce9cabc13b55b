/*
 * Checks on simulated nucleotides and amino acids that fitting the edges around a node raises the
 * likelihood, and that refinement does not lose it again.
 */
#include "sorrel/toolbox/search/fast_lengths.hpp"

#include <gtest/gtest.h>

#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/testing/simulated_data.hpp"

namespace sorrel {
namespace {

class FastLengthTest : public testing::TestWithParam<Model_Code> {};

TEST_P(FastLengthTest, ImprovesTheEdgesOfANode) {
  const Alphabet_Code alphabet = GetParam() == kLG ? kAminoAcids : kNucleotides;
  Analysis analysis = MakeAnalysis(
      Simulate({.taxa = 8, .sites = 150, .alphabet = alphabet, .gaps = 0.1}), GetParam());
  const auto tree = RandomTreeFor(analysis);
  const double before = Return_Lk(*tree, kBothSides);
  // With 8 taxa the tips are nodes 0 to 7, so node 9 is internal.
  Phylo_Node* const node = &tree->nodes[9];
  const double approximate = Triple_Dist(node, *tree, true);
  EXPECT_GT(approximate, before);
  const double refined = Triple_Dist(node, *tree, false);
  EXPECT_GE(refined, approximate);
  // A full recomputation must agree, so the fits may leave no stale partial likelihoods behind.
  EXPECT_NEAR(Return_Lk(*tree), refined, 1e-7);
  EXPECT_EQ(Triple_Dist(&tree->nodes[0], *tree, true), kUnsetLnL);
}
INSTANTIATE_TEST_SUITE_P(Models, FastLengthTest, testing::Values(kHKY85, kLG));

}  // namespace
}  // namespace sorrel

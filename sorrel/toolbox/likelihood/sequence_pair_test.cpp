/*
 * Compares the likelihood of a sequence pair with that of a tree in which the third tip carries no
 * information. It runs for a nucleotide and an amino acid model, with gaps in the data.
 */
#include "sorrel/toolbox/likelihood/sequence_pair.hpp"

#include <gtest/gtest.h>

#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/testing/simulated_data.hpp"

namespace sorrel {
namespace {

class SequencePairTest : public testing::TestWithParam<Model_Code> {};

// In a tree of three tips, one without any characters adds nothing.
TEST_P(SequencePairTest, HasTheLikelihoodOfItsTree) {
  const Alphabet_Code alphabet = GetParam() == kLG ? kAminoAcids : kNucleotides;
  std::vector<Seq_Record> sequences =
      Simulate({.taxa = 3, .sites = 60, .alphabet = alphabet, .length = 0.4, .gaps = 0.1});
  sequences[1].state.assign(60, 'X');
  Analysis analysis = MakeAnalysis(sequences, GetParam());
  const auto tree = TreeFor(analysis, "(taxon0:0.1,taxon1:0.2,taxon2:0.3)");
  Lk(*tree);
  Subst_Model& model = *analysis.options->model;
  // The path from taxon0 to taxon2 is 0.1 + 0.3 = 0.4.
  EXPECT_NEAR(Lk_Given_Two_Seq(*analysis.data, 0, 2, 0.4, model), tree->c_lnL, 1e-9);
  const double nearby = Lk_Given_Two_Seq(*analysis.data, 0, 2, 1e-4, model);
  // Zero and 150 both lie outside the bounds, so each must give exactly the result for 0.0001.
  EXPECT_EQ(Lk_Given_Two_Seq(*analysis.data, 0, 2, 0.0, model), nearby);
  EXPECT_EQ(Lk_Given_Two_Seq(*analysis.data, 0, 2, 150.0, model), nearby);
}
INSTANTIATE_TEST_SUITE_P(Models, SequencePairTest, testing::Values(kHKY85, kLG));

}  // namespace
}  // namespace sorrel

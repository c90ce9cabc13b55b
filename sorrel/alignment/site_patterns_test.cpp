/*
 * Compresses small alignments, written as rows of characters, and checks the weights, the site
 * map, the shared states and the frequencies that come out. Compress gives the rows to Compact_Seq
 * with the fixture's options, which live as long as one test. A changed alphabet or gap setting
 * therefore holds for the later calls of the same test.
 */
#include "sorrel/alignment/site_patterns.hpp"

#include <cmath>

#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

class SitePatternsTest : public testing::Test {
 protected:
  void SetUp() override { options->quiet = true; }

  std::unique_ptr<Compressed_Align> Compress(const std::vector<std::string>& rows) {
    std::vector<Seq_Record> sequences;
    for (const std::string& row : rows) {
      // Rows are named a, b, c by their place, which the test of the tip order relies on.
      sequences.push_back({std::string(1, static_cast<char>('a' + sequences.size())), row, {}});
    }
    return Compact_Seq(sequences, *options);
  }

  std::unique_ptr<Run_Options> options = Make_Input();
};

TEST_F(SitePatternsTest, CountEqualSitesInTheOrderOfTheFirst) {
  const auto data = Compress({"AACAA", "AACAG", "AACAG"});
  EXPECT_EQ(data->n_patterns, 3);
  // The columns are AAA, AAA, CCC, AAA and AGG. Four of the five sites are constant, hence 0.8
  // below.
  EXPECT_EQ(data->wght, (std::vector<int>{3, 1, 1}));
  EXPECT_EQ(data->site_to_pattern, (std::vector<int>{0, 0, 1, 0, 2}));
  EXPECT_EQ(data->seqs[2].state, "ACG");
  EXPECT_EQ(data->invar, (std::vector<int>{0b1, 0b10, 0}));
  EXPECT_DOUBLE_EQ(data->obs_pinvar, 0.8);
}

TEST_F(SitePatternsTest, KnowTheStatesThatAllTaxaCanShare) {
  //                          A R A  R A A  X X X  A M R  M R S
  const auto data = Compress({"ARXAM", "RAXMR", "AAXRS"});
  // In the last column each pair of taxa shares a state, but no state fits all three. The column
  // of X fits every state, yet 0.6 = 3/5 shows that it isn't counted as observed invariable.
  EXPECT_EQ(data->invar, (std::vector<int>{0b1, 0b1, 0b1111, 0b1, 0}));
  EXPECT_DOUBLE_EQ(data->obs_pinvar, 0.6);
  options->model->alphabet = kAminoAcids;
  EXPECT_EQ(Compress({"NQ", "BZ", "NZ"})->invar, (std::vector<int>{1 << 2, 1 << 5}));
}

TEST_F(SitePatternsTest, LeaveOutColumnsWithGapsWhenAsked) {
  options->no_gap = true;
  const auto data = Compress({"AXCRC", "AACAC", "AAGAC"});
  // R counts as a gap here just as X does, so two of the five columns go.
  EXPECT_EQ(data->init_len, 3);
  EXPECT_EQ(data->site_to_pattern, (std::vector<int>{0, 1, 2}));
  EXPECT_THROW(Compress({"X", "A", "A"}), RunEnd);
}

TEST_F(SitePatternsTest, ShareAmbiguousCharactersOutAmongTheirStates) {
  // Each of the 8 rounds halves the distance of f(A) from 1.
  const auto data = Compress({"AAAA", "XXXX"});
  EXPECT_NEAR(data->base_freqs[0], 1.0 - 0.75 / 256.0, 1e-12);
  EXPECT_NEAR(data->base_freqs[3], 0.25 / 256.0, 1e-12);
  // R is split evenly at first, which gives G 3/4 * 1/2 = 0.375. Each later round multiplies that
  // by 3/4 again.
  EXPECT_NEAR(Compress({"RRRA"})->base_freqs[2], 0.5 * std::pow(0.75, 8), 1e-12);
  options->model->alphabet = kAminoAcids;
  for (const char* const row : {"BNA", "NBA"}) {  // one pattern, named after its first column
    EXPECT_NEAR(Compress({row})->base_freqs[2], 2.0 / 3.0, 1e-12);
  }
}

TEST_F(SitePatternsTest, FollowTheOrderOfTheTips) {
  const auto data = Compress({"A", "C", "G"});
  Order_Tree_CSeq({"c", "a", "b"}, *data);
  EXPECT_EQ(data->seqs[0].state, "G");
  EXPECT_EQ(data->seqs[2].name, "b");
  EXPECT_THROW(Order_Tree_CSeq({"c", "a"}, *data), RunEnd);
  EXPECT_THROW(Order_Tree_CSeq({"c", "a", "a"}, *data), RunEnd);
}

}  // namespace
}  // namespace sorrel

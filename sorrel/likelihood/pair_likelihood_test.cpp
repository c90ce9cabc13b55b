/*
 * Compares the fitted distances with a likelihood worked out separately, pattern by pattern, from
 * a textbook matrix exponential, and then looks at the special results for sequences that are
 * equal, share no sites or differ everywhere.
 */
#include "sorrel/likelihood/pair_likelihood.hpp"

#include <cmath>

#include <gtest/gtest.h>

#include "sorrel/alignment/character_states.hpp"
#include "sorrel/testing/simulated_data.hpp"
#include "sorrel/testing/textbook.hpp"

namespace sorrel {
namespace {

class MLDistTest : public testing::TestWithParam<Model_Code> {};

TEST_P(MLDistTest, FindsTheMostLikelyDistances) {
  const Alphabet_Code alphabet = GetParam() == kLG ? kAminoAcids : kNucleotides;
  const Analysis analysis = MakeAnalysis(
      Simulate({.taxa = 5, .sites = 300, .alphabet = alphabet, .gaps = 0.1}), GetParam());
  const Compressed_Align& data = *analysis.data;
  const Matrix q = TextbookRates(*analysis.options->model);
  const auto matrix = ML_Dist(data, *analysis.options->model);

  for (int j = 1; j < 5; ++j) {
    // Sums over patterns directly instead of over a table of pair counts, so it shares no counting
    // code with the function under test.
    const auto lnLAt = [&](double distance) {
      const Matrix p = TextbookExponential(q, distance);
      double sum = 0.0;
      for (int pattern = 0; pattern < data.n_patterns; ++pattern) {
        const int x = Assign_State(data.seqs[0].state[pattern], alphabet);
        const int y = Assign_State(data.seqs[j].state[pattern], alphabet);
        if (x >= 0 && y >= 0) sum += data.wght[pattern] * std::log(p[x][y]);
      }
      return sum;
    };
    const double distance = matrix->dist[0][j];
    // A move of 5 percent either way has to lower the likelihood: a distance of 0.2 is compared
    // with 0.21 and about 0.19.
    EXPECT_GT(lnLAt(distance), lnLAt(distance * 1.05));
    EXPECT_GT(lnLAt(distance), lnLAt(distance / 1.05));
    EXPECT_EQ(matrix->dist[j][0], distance);
  }
}
INSTANTIATE_TEST_SUITE_P(Codes, MLDistTest, testing::Values(kHKY85, kGTR, kLG));

// Sequences a and b agree at their four known sites, which drives the distance to its lower bound,
// just above zero. No site is known in both a and c. At their four common sites a and d always
// differ, so the distance runs up to the cap.
TEST(MLDistTest, MarksWhatItCannotCompare) {
  Analysis analysis = MakeAnalysis(
      {{"a", "ACGTXXXX", {}}, {"b", "ACGTXXXX", {}}, {"c", "XXXXACGT", {}}, {"d", "CATGCAGT", {}}});
  const auto matrix = ML_Dist(*analysis.data, *analysis.options->model);
  EXPECT_LT(matrix->dist[0][1], 1e-5);
  EXPECT_GT(matrix->dist[0][1], 0.0);
  EXPECT_EQ(matrix->dist[0][2], -1.0);
  EXPECT_EQ(matrix->dist[0][3], 2.0);
}

}  // namespace
}  // namespace sorrel
